/*
 * Exercises the account and holder actions against a portfolio held in memory and the real stores
 * of transactions, wealth and liabilities, which sit on a substitute for the browser's storage.
 * `setUp` builds the state and the actions for one test, and hands back a spy that counts saves
 * along with ways to read the current state. The stores are shared by all tests, so they are
 * emptied before each one. Refusals come back as a result with an error text in the current
 * language, whereas documents that can't be read or written make the action reject.
 */
import { beforeEach, describe, expect, test, vi } from "vitest";
import { switchLanguage } from "../../../i18n/i18n";
import { cutOff, installLocalStorage } from "../../../testing/browserStorage";
import { buy, cash } from "../../../testing/entries";
import { position } from "../../../testing/positions";
import type { Account, AccountActionResult, Titulaire } from "../../accounts/records";
import { transactionStore } from "../../journal/transactionStore";
import { createDocumentLife } from "../../storage/documentLife";
import { liabilitiesStore } from "../../wealth/liabilitiesStore";
import { wealthStore } from "../../wealth/wealthStore";
import type { Position } from "../records";
import { emptyPortfolio } from "../state";
import { type AccountsState, createAccountActions } from "./accountActions";

let local = installLocalStorage();

const openedAt = "2020-01-01T00:00:00.000Z";
const moi: Titulaire = { id: "moi", nom: "Moi", createdAt: openedAt };
const lea: Titulaire = { id: "lea", nom: "Léa", createdAt: openedAt };

/**
 * An empty securities account in euros that belongs to "moi"; tests name only the fields that
 * matter to them.
 */
function account(id: string, fields: Partial<Account> = {}): Account {
  return {
    id,
    type: "cto",
    label: id,
    currency: "EUR",
    liquidites: 0,
    apportsNets: 0,
    createdAt: openedAt,
    ownerId: "moi",
    ...fields,
  };
}

/**
 * One share at 10 USD unless told otherwise. `compteId` is what ties it to an account.
 */
function line(ticker: string, compteId: string, fields: Partial<Position> = {}): Position {
  return position({
    ticker,
    quantite: 1,
    prixRevient: 10,
    devise: "USD",
    compte: "CTO",
    compteId,
    ...fields,
  });
}

/**
 * Undefined stands for success, so one comparison covers both outcomes.
 */
const errorOf = (result: AccountActionResult) => (result.ok ? undefined : result.error);

/**
 * One share for 90 euros of an instrument quoted in dollars, which takes 90 from the account's
 * cash.
 */
const buyAbroad = (ticker: string, accountId: string) =>
  buy(1, 90, { ticker, accountId, deviseInstrument: "USD" });

/**
 * Builds actions over a state of their own, so nothing of the portfolio passes from one test to
 * the next.
 */
function setUp(initial: Partial<AccountsState> = {}) {
  let state: AccountsState = {
    ...emptyPortfolio(),
    fxRates: null,
    titulaires: [moi, lea],
    activeTitulaireId: "all",
    ...initial,
  };
  const savePortfolio = vi.fn();
  // Replaces the state object instead of changing it, which is why `state` is handed out as a
  // function: a reference taken earlier would show old figures.
  const set = (patch: Partial<AccountsState>) => {
    state = { ...state, ...patch };
  };
  const portfolio = createDocumentLife<AccountsState>({
    key: "portfolio",
    name: "test",
    read: () => ({ data: {} }),
    // Runs when the document is written, so the spy counts real saves and not mere changes in
    // memory.
    write: (data) => {
      savePortfolio();
      return data;
    },
    memory: { current: () => state, take: set, wasRead: () => true },
  });
  const actions = createAccountActions({
    get: () => state,
    set,
    // The portfolio counts as loaded from the start; only the other stores can be unread in these
    // tests.
    whenLoaded: async () => {},
    savePortfolio: portfolio.change,
    portfolio: portfolio.document,
  });
  const accountOf = (id: string) => state.accounts.find((candidate) => candidate.id === id);
  return { actions, savePortfolio, accountOf, state: () => state };
}

// French comes first because the expected messages are French, and one test leaves English behind.
// The new storage is installed before the stores are cleared.
beforeEach(async () => {
  await switchLanguage("fr");
  local = installLocalStorage();
  await transactionStore.getState().clearAll();
  await wealthStore.getState().clearAll();
  await liabilitiesStore.getState().clearAll();
});

describe("opening an account", () => {
  test("names it after its type and keeps a PEA in euros", async () => {
    const { actions, accountOf } = setUp();
    // The blank label gives way to the type's name, the broker is trimmed, and the dollars asked
    // for are overruled.
    const result = await actions.addAccount({
      type: "pea-pme",
      label: " ",
      currency: "USD",
      broker: " Courtier ",
    });
    // After a refusal the empty id finds no account, and the match fails.
    expect(accountOf(result.ok ? result.id : "")).toMatchObject({
      label: "PEA-PME",
      currency: "EUR",
      broker: "Courtier",
      ownerId: "moi",
    });
  });

  // The limit is one active PEA per holder. An account whose holder no longer exists counts as the
  // default holder's, which is why the last case is refused in the name of "Moi".
  test.each([
    { name: "an active one", held: {}, isRefused: true },
    { name: "an archived one", held: { archivedAt: openedAt }, isRefused: false },
    { name: "the spouse's", held: { ownerId: "lea" }, isRefused: false },
    { name: "one of a deleted holder", held: { ownerId: "gone" }, isRefused: true },
  ])("a second PEA beside $name: refused $isRefused", async ({ held, isRefused }) => {
    const { actions, savePortfolio } = setUp({
      accounts: [account("a", { type: "pea", ...held })],
    });
    const result = await actions.addAccount({ type: "pea" });
    expect(errorOf(result)).toEqual(
      isRefused ? expect.stringMatching(/^Moi a déjà un PEA actif/) : undefined,
    );
    // A refusal must not write at all, and a success writes exactly once.
    expect(savePortfolio).toHaveBeenCalledTimes(isRefused ? 0 : 1);
  });
});

describe("editing an account", () => {
  test("empty fields take their default or disappear", async () => {
    const { actions, accountOf } = setUp({
      accounts: [account("a", { type: "pea-pme", broker: "B", tauxImpositionMoyenPct: 11 })],
    });
    await actions.editAccount("a", { label: "  ", broker: " ", taxRatePct: -1 });
    await actions.changeContributions("a", () => ({ programmes: [], traitees: [] }));
    // Strict equality also rejects keys left with undefined, so broker, tax rate and contribution
    // schedules must be gone altogether.
    expect(accountOf("a")).toStrictEqual(account("a", { type: "pea-pme", label: "PEA-PME" }));
    // Zero is a rate like another and is kept, unlike the -1 above, which removed it.
    await actions.setAccountTaxRate("a", 0);
    expect(accountOf("a")?.tauxImpositionMoyenPct).toBe(0);
  });

  test("an opening date that can't be read changes nothing", async () => {
    const warn = vi.spyOn(console, "warn").mockImplementation(() => {});
    const { actions, accountOf, savePortfolio } = setUp({ accounts: [account("a")] });
    await actions.setAccountCreatedAt("a", "hier");
    await actions.setAccountCreatedAt("a", " ");
    expect(savePortfolio).not.toHaveBeenCalled();
    // Only "hier" is worth a warning; the blank date is passed over in silence.
    expect(warn).toHaveBeenCalledTimes(1);
    warn.mockRestore();
    await actions.setAccountCreatedAt("a", "2018-06-30");
    // A bare day is stored as midnight UTC.
    expect(accountOf("a")?.createdAt).toBe("2018-06-30T00:00:00.000Z");
  });

  test("the cash of a default account goes into the map that wins at the next load", async () => {
    const { actions, accountOf, state } = setUp({ accounts: [account("pea-default")] });
    await actions.setAccountLiquidites("pea-default", 250);
    await actions.setAccountApportsNets("pea-default", 200);
    expect(accountOf("pea-default")).toMatchObject({ liquidites: 250, apportsNets: 200 });
    // Both places have to agree: the account and the map under its type. The other type's figure
    // stays at 0.
    expect(state()).toMatchObject({ liquidites: { PEA: 250 }, apportsNets: { PEA: 200, CTO: 0 } });
  });

  test("an active PEA doesn't move to a holder who has one, an archived one does", async () => {
    const accounts = [
      account("hers", { type: "pea", ownerId: "lea" }),
      account("mine", { type: "pea" }),
      account("old", { type: "pea", archivedAt: openedAt }),
    ];
    // "mine" and "old" have the same owner and type, so only the archiving can explain their
    // different outcomes.
    const { actions, accountOf } = setUp({ accounts });
    const toLea = { ownerId: "lea" };
    // `about` names the field that the refusal concerns, here the new owner and not the type.
    expect(await actions.editAccount("mine", toLea)).toMatchObject({
      error: expect.stringMatching(/^Léa a déjà un PEA actif/),
      about: "owner",
    });
    expect(await actions.editAccount("old", toLea)).toEqual({ ok: true });
    expect(accountOf("old")?.ownerId).toBe("lea");
    expect(errorOf(await actions.setAccountOwner("old", "gone"))).toBe(
      "Titulaire cible introuvable.",
    );
  });
});

describe("turning an account into a PEA", () => {
  test("lists what a PEA can't hold, in the lines and in the journal", async () => {
    // Only "META" and "AAPL" count here: "SOLD" has no shares left and "ELSEWHERE" is in the other
    // account.
    const { actions, accountOf } = setUp({
      accounts: [account("a"), account("b")],
      positions: [
        line("META", "a"),
        line("AAPL", "a"),
        line("SOLD", "a", { quantite: 0 }),
        line("ELSEWHERE", "b"),
      ],
    });
    // Six tickers, of which "AAPL" is also a line. With "META" that makes seven different
    // securities.
    const traded = ["AAPL", "NVDA", "MSFT", "AMZN", "TSLA", "ORCL"];
    await transactionStore.getState().bulkAdd(traded.map((ticker) => buyAbroad(ticker, "a")));
    const error = errorOf(await actions.setAccountType("a", "pea"));
    expect(error).toContain("7 titre(s)");
    // Sorted by ticker and cut after five, so "ORCL" and "TSLA" are the two others.
    expect(error).toContain("AAPL, AMZN, META, MSFT, NVDA (+2 autre(s)).");
    expect(accountOf("a")?.type).toBe("cto");
  });

  test("is judged by the holder it goes to, and refused with all other changes", async () => {
    // "Moi" already has the PEA "b", so turning "a" into another depends on who will own it.
    const { actions, accountOf } = setUp({
      accounts: [account("a"), account("b", { type: "pea" })],
    });
    const changes = { type: "pea", label: "Retraite" } as const;
    expect(await actions.editAccount("a", changes)).toMatchObject({
      error: expect.stringMatching(/^Moi a déjà un PEA actif/),
      about: "type",
    });
    // The label was acceptable by itself, yet it isn't applied either: an edit goes through whole
    // or not at all.
    expect(accountOf("a")).toEqual(account("a"));
    // The same changes pass once the owner changes with them, since Léa has no PEA: the rule looks
    // at the future holder.
    expect(await actions.editAccount("a", { ...changes, ownerId: "lea" })).toEqual({ ok: true });
    expect(accountOf("a")).toMatchObject({ ...changes, ownerId: "lea" });
  });

  test("any envelope but a securities account is kept in euros", async () => {
    const { actions, accountOf } = setUp({ accounts: [account("a", { currency: "USD" })] });
    await actions.setAccountType("a", "av");
    // Going back to a securities account doesn't bring the dollars back, as the currency was
    // overwritten on the way.
    await actions.setAccountType("a", "cto");
    expect(accountOf("a")).toMatchObject({ type: "cto", currency: "EUR" });
  });
});

describe("archiving", () => {
  test("keeps the figures of the journal, those of a default account in the maps too", async () => {
    const { actions, accountOf, state } = setUp({ accounts: [account("cto-default")] });
    await transactionStore
      .getState()
      .bulkAdd([
        cash("CASH_DEPOSIT", 1000, { accountId: "cto-default" }),
        buyAbroad("AAPL", "cto-default"),
      ]);
    await actions.archiveAccount("cto-default");
    // The deposit of 1000 less the purchase of 90 leaves 910 in cash, while the contributions stay
    // at 1000. Both replace the zeros that the account had.
    expect(accountOf("cto-default")).toMatchObject({ liquidites: 910, apportsNets: 1000 });
    expect(accountOf("cto-default")?.archivedAt).toBeDefined();
    expect(state()).toMatchObject({ liquidites: { CTO: 910 }, apportsNets: { CTO: 1000 } });

    await actions.unarchiveAccount("cto-default");
    // The key itself has to go, not just its value.
    expect(accountOf("cto-default")).not.toHaveProperty("archivedAt");
  });

  test("keeps typed figures when there is no journal", async () => {
    // An empty journal would give zero, which must not overwrite the 40 typed by hand.
    const { actions, accountOf } = setUp({ accounts: [account("a", { liquidites: 40 })] });
    await actions.archiveAccount("a");
    expect(accountOf("a")?.liquidites).toBe(40);
  });
});

describe("deleting an account", () => {
  test("asks for its lines, then its journal, unless forced", async () => {
    const { actions, accountOf, state } = setUp({
      accounts: [account("a"), account("b")],
      positions: [line("X", "a"), line("Y", "a"), line("Z", "b")],
    });
    // Both accounts have lines and entries, so the end of the test shows that only those of "a"
    // were taken.
    await transactionStore.getState().bulkAdd([buyAbroad("X", "a"), buyAbroad("Z", "b")]);
    expect(errorOf(await actions.deleteAccount("a"))).toMatch(/contient 2 positions/);
    // Forced, the deletion takes the account with its lines and its journal entries.
    expect(await actions.deleteAccount("a", true)).toEqual({ ok: true });
    expect(accountOf("a")).toBeUndefined();
    expect(state().positions.map(({ ticker }) => ticker)).toEqual(["Z"]);
    const left = [...transactionStore.getState().transactions.values()];
    expect(left.map(({ accountId }) => accountId)).toEqual(["b"]);
  });

  test("never takes a default account that the journal still names, and brings none back", async () => {
    const { actions, accountOf, state } = setUp({
      accounts: [account("pea-default")],
      liquidites: { PEA: 500, CTO: 7 },
      apportsNets: { PEA: 500, CTO: 7 },
    });
    await transactionStore
      .getState()
      .addTransaction(cash("CASH_DEPOSIT", 1000, { accountId: "pea-default" }));
    // Even the forced deletion is refused as long as an entry names this account.
    const error = errorOf(await actions.deleteAccount("pea-default", true));
    expect(error).toMatch(/^Ce compte sert de référence/);
    await transactionStore.getState().clearAll();
    // With the journal empty it goes without force, although the maps still hold 500.
    expect((await actions.deleteAccount("pea-default")).ok).toBe(true);
    expect(accountOf("pea-default")).toBeUndefined();
    // A start makes default accounts out of what these hold.
    expect(state()).toMatchObject({ liquidites: { PEA: 0 }, apportsNets: { PEA: 0, CTO: 7 } });
  });

  test("keeps the account when its entries couldn't be removed from the disk", async () => {
    vi.spyOn(console, "error").mockImplementation(() => {});
    const { actions, accountOf } = setUp({ accounts: [account("a")] });
    await transactionStore
      .getState()
      .addTransaction(cash("CASH_DEPOSIT", 1000, { accountId: "a" }));
    // Cut off only now, because the deposit above still had to be stored.
    cutOff("transactions");
    await expect(actions.deleteAccount("a", true)).rejects.toThrow("transactions unreachable");
    // The account may go only after its entries have: otherwise they would be left naming an
    // account that isn't there.
    expect(accountOf("a")).toBeDefined();
    vi.restoreAllMocks();
  });
});

describe("while a document can't be read", () => {
  beforeEach(() => {
    vi.spyOn(console, "error").mockImplementation(() => {});
    // Vitest runs a function returned from `beforeEach` as the cleanup after each test.
    return () => vi.restoreAllMocks();
  });

  test("an account is neither deleted nor archived nor made a PEA", async () => {
    // Not loaded and empty: an action that trusted this map would conclude that the account has no
    // entries. With the storage cut off it can't load them either, so it has to reject.
    transactionStore.setState({ hydrated: false, transactions: new Map() });
    cutOff("transactions");
    const { actions, savePortfolio } = setUp({ accounts: [account("a")] });
    const unreachable = /n'ont pas pu être lues/;
    await expect(actions.deleteAccount("a")).rejects.toThrow(unreachable);
    await expect(actions.archiveAccount("a")).rejects.toThrow(unreachable);
    await expect(actions.editAccount("a", { type: "pea" })).rejects.toThrow(unreachable);
    expect(savePortfolio).not.toHaveBeenCalled();
  });

  test("a holder isn't deleted", async () => {
    // A loan may belong to the holder, so liabilities that can't be read must prevent the
    // deletion.
    liabilitiesStore.setState({ hydrated: false });
    cutOff("liabilities");
    const { actions, state } = setUp();
    await expect(actions.deleteTitulaire("lea")).rejects.toThrow(/n'ont pas pu être lues/);
    expect(state().titulaires).toHaveLength(2);
  });
});

describe("holders", () => {
  test("a name is taken whatever its case", async () => {
    const { actions, state } = setUp();
    // The comparison ignores case and surrounding blanks, while the message repeats the name as
    // typed, without the blanks.
    expect(errorOf(await actions.addTitulaire(" LÉA "))).toBe("Un titulaire « LÉA » existe déjà.");
    expect((await actions.addTitulaire(" ")).ok).toBe(false);
    const added = await actions.addTitulaire(" Tom ");
    expect(added.ok && state().titulaires.at(-1)).toMatchObject({ nom: "Tom" });
    expect((await actions.renameTitulaire("lea", "Tom")).ok).toBe(true);
  });

  test("the default one's name is taken as it is shown, and goes on following the language", async () => {
    const { actions, state } = setUp();
    await switchLanguage("en");
    // The stored name is still "Moi"; what collides is "Me", as English shows it.
    expect(errorOf(await actions.addTitulaire("me"))).toBe("An owner “me” already exists.");
    await actions.renameTitulaire("moi", "Me");
    // Renaming it to what is shown already stores nothing new. A stored "Me" would remain in every
    // language.
    expect(state().titulaires[0]?.nom).toBe("Moi");
  });

  test("whoever owns an archived account, an asset or a loan stays, loaded or not", async () => {
    const owned = { id: "w", label: "Livret", ownerId: "lea", createdAt: openedAt };
    // Put into the storage directly, while the store below is empty and not loaded, so the
    // deletion has to read it to find Léa's savings.
    local.putDocument("wealth_items", [
      { ...owned, category: "savings", value: 1, devise: "EUR", updatedAt: openedAt },
    ]);
    wealthStore.setState({ hydrated: false, items: [] });
    const { actions } = setUp({
      accounts: [account("a", { ownerId: "lea", archivedAt: openedAt })],
    });
    // The two are the archived account and the savings: archiving doesn't release the holder.
    expect(errorOf(await actions.deleteTitulaire("lea"))).toMatch(/détient encore 2 élément/);
    expect(errorOf(await actions.deleteTitulaire("moi"))).toMatch(/titulaire par défaut/);
  });

  test("deleting the active holder shows the whole household again", async () => {
    const { actions, state } = setUp();
    actions.setActiveTitulaire("lea");
    actions.setActiveTitulaire("gone");
    // An unknown holder is ignored, and the earlier choice stays.
    expect(state().activeTitulaireId).toBe("lea");
    expect(await actions.deleteTitulaire("lea")).toEqual({ ok: true });
    // Had "lea" stayed active, the view would be filtered by a holder who no longer exists.
    expect(state()).toMatchObject({ titulaires: [moi], activeTitulaireId: "all" });
  });
});

/*
 * Checks the rules that need no store: which accounts a loaded document gets, who owns them, where
 * a position lies, and how names and unknown types are shown. The records are plain objects built
 * on a fixed instant. The one thing that tests share is the language of the texts, which is put
 * back to French after each.
 */
import { afterEach, describe, expect, test } from "vitest";
import { i18n, switchLanguage } from "../../i18n/i18n";
import { type Account, EMPTY_CASH, type Titulaire } from "./records";
import {
  ACCOUNT_TYPE_I18N_KEYS,
  accountDisplayLabel,
  accountOwnerId,
  accountTypeLabel,
  assignDefaultOwner,
  buildDefaultAccounts,
  ensureDefaultTitulaire,
  envelopeOfAccountType,
  positionAccountId,
  titulaireDisplayName,
} from "./rules";

const now = "2026-03-05T10:00:00.000Z";
const moi: Titulaire = { id: "moi", nom: "Moi", createdAt: now };
const lea: Titulaire = { id: "lea", nom: "Léa", createdAt: now };

/**
 * `fields` comes last and wins. The label is the built-in French one of a "cto", on which the test
 * of names relies.
 */
function account(id: string, fields: Partial<Account> = {}): Account {
  return {
    id,
    type: "cto",
    label: "Compte-Titres",
    currency: "EUR",
    liquidites: 0,
    apportsNets: 0,
    createdAt: now,
    ...fields,
  };
}

// The language outlives a test: left in English, the comparison with the French names further down
// would fail.
afterEach(() => switchLanguage("fr"));

describe("accounts of a loaded document", () => {
  // An amount must be above zero to bring an account: -50 doesn't, while lines in use do even with
  // no cash. The ids are compared in order, PEA first.
  test.each([
    { name: "lines in use", ctoInUse: true, cash: EMPTY_CASH, ids: ["cto-default"] },
    { name: "cash in both", cash: { PEA: 10, CTO: 5 }, ids: ["pea-default", "cto-default"] },
    { name: "a debt alone", cash: { PEA: 0, CTO: -50 }, ids: [] },
  ])("built from $name: $ids", ({ cash, ctoInUse = false, ids }) => {
    const built = buildDefaultAccounts(cash, EMPTY_CASH, undefined, false, ctoInUse);
    expect(built.map(({ id }) => id)).toEqual(ids);
  });

  test("the cash maps win over the default accounts, and no account is added", () => {
    // 900 gives way to the map's 1200. "other" mirrors no envelope and comes back as the same
    // object, and the 7 of CTO adds no account because the stored list isn't empty.
    const stored = [account("pea-default", { liquidites: 900 }), account("other")];
    const built = buildDefaultAccounts({ PEA: 1200, CTO: 7 }, { PEA: 1000, CTO: 0 }, stored);
    expect(built).toHaveLength(2);
    expect(built[0]).toMatchObject({ liquidites: 1200, apportsNets: 1000 });
    expect(built[1]).toBe(stored[1]);
  });

  test("an unchanged list is the same list, so that nothing is written back", () => {
    const owned = [account("a", { ownerId: "lea" })];
    // `toBe` and not `toEqual`: a caller can tell by identity that nothing changed, which an equal
    // copy would hide.
    expect(assignDefaultOwner(owned)).toBe(owned);
    expect(assignDefaultOwner([account("a", { ownerId: "" })])[0]?.ownerId).toBe("moi");

    const holders = [lea, moi];
    expect(ensureDefaultTitulaire(holders, now)).toBe(holders);
    expect(ensureDefaultTitulaire([lea], now)).toEqual([moi, lea]);
  });
});

test("what a deleted holder owned is the default holder's", () => {
  const titulaires = [moi, lea];
  // A missing owner is tried as an absent field. "gone" is an id that no holder has, and falls to
  // "moi" like the empty one.
  const owners = ["lea", "gone", "", undefined].map((ownerId) =>
    accountOwnerId(ownerId === undefined ? {} : { ownerId }, titulaires),
  );
  expect(owners).toEqual(["lea", "moi", "moi", "moi"]);
});

// `compteId` wins over `compte`, which is compared with the envelope's name and not with account
// types: "AV" therefore lands in "cto-default", though an account of type "av" belongs to the PEA
// envelope.
test.each([
  [{ compteId: "x", compte: "PEA" }, "x"],
  [{ compte: "PEA" }, "pea-default"],
  [{ compte: "AV" }, "cto-default"],
  [{}, "cto-default"],
])("position %j lies in %s", (position, accountId) => {
  expect(positionAccountId(position)).toBe(accountId);
});

test("built-in names follow the language, the user's own do not", async () => {
  await switchLanguage("en");
  expect(accountDisplayLabel(account("cto-default"))).toBe("Securities account");
  expect(accountDisplayLabel(account("cto-default", { label: "Courtier" }))).toBe("Courtier");
  // The same label under another id isn't taken for the built-in one, so it stays French.
  expect(accountDisplayLabel(account("other"))).toBe("Compte-Titres");
  expect(titulaireDisplayName(moi)).toBe("Me");
  expect(titulaireDisplayName({ ...moi, nom: "Paul" })).toBe("Paul");
});

test("every account type has the same French name in the rules and in the texts", () => {
  for (const [type, key] of Object.entries(ACCOUNT_TYPE_I18N_KEYS)) {
    expect(i18n.t(key)).toBe(accountTypeLabel(type));
  }
});

test("a type that this version doesn't know is shown as it is", () => {
  // Every plain object inherits `toString`: a lookup that didn't ask for own keys would find that
  // function instead of no type.
  expect(accountTypeLabel("toString")).toBe("toString");
  expect(envelopeOfAccountType("pel")).toBe("CTO");
});

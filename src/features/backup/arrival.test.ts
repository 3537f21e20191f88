/*
 * Carries the documents of one filled device to others by file, by QR codes and over the network,
 * and compares the figures that come out of the stores, not the raw storage. A `Device` is a fake
 * localStorage with an optional vault, and `openPage` starts the application on it with fresh
 * modules. `figuresOn` and `receive` both go through `openPage`, so the device opened last is the
 * one that all later dynamic imports work on. That is why a transfer has to be built right after
 * the sender's figures were read. Quotes and rates are constant, so a difference in the figures
 * comes from the documents and how they are handled.
 */
import { afterEach, beforeAll, expect, test, vi } from "vitest";
import { positionsOfAccount } from "../../core/accounts/rules";
import { createVault, type NewVault } from "../../core/crypto/vaultKeys";
import { addMonths, currentMonth, dayKey } from "../../core/format/calendar";
import { dateOfManualEntry } from "../../core/journal/manualEntries";
import {
  deriveAccountsFromJournal,
  openPositionsOfActiveAccounts,
} from "../../core/portfolio/accounts/derivedAccounts";
import type { DataKey } from "../../core/storage/keys";
import { FISCAL_RATES_DEFAULT } from "../../core/tax/fiscalRates";
import { deriveEffectivePositions } from "../../core/valuation/effectivePositions";
import { valuePosition } from "../../core/valuation/valuation";
import { FakeLocalStorage } from "../../testing/browserStorage";
import { buy, cash, dividend, sell } from "../../testing/entries";
import { computeAccountStats } from "../accounts/accountStats";
import { computeNetWorth } from "../networth/netWorth";
import { overviewFigures } from "../overview/figures";
import { cumulativePointedBalance } from "../reconciliation/balances";
import type { ReconciliationEntry } from "../reconciliation/records";

/*
 * What arrives is what was sent, by each way and on each kind of device, and the copy that is
 * saved before brings back what was there.
 */

const outside = vi.hoisted(() => {
  // A ticker without a price here gets no quote at all. In `SENT` those are FONDS-EURO and OR,
  // which carry a `coursManuel` instead.
  const prices: Record<string, number> = { "TTE.PA": 62, NVDA: 180, "SU.PA": 210, "MC.PA": 640 };
  const quotesOf = (tickers: string[]) =>
    Object.fromEntries(
      tickers
        .filter((ticker) => prices[ticker])
        .map((ticker) => {
          const devise = ticker === "NVDA" ? "USD" : "EUR";
          const quote = { ticker, prix: prices[ticker], devise, variation: 1, variationPct: 0.5 };
          return [ticker, { ...quote, timestamp: "2026-12-01T10:00:00.000Z" }];
        }),
    );
  // A dollar is worth 0.80 €, so NVDA at 180 $ comes to 144 € a share. Every saved file ends up in
  // `savedFiles`, the user's backup and the safety copy alike.
  return { quotesOf, fxRates: { USD: 0.8 }, savedFiles: [] as string[] };
});

// Vitest hoists this call above the imports, so its factory can use `outside` only because
// `vi.hoisted` creates that just as early. The rest of the module stays real.
vi.mock("../../core/market/marketData", async (original) => ({
  ...(await original<object>()),
  fetchQuotes: async (tickers: string[]) => ({
    quotes: outside.quotesOf(tickers),
    fxRates: outside.fxRates,
    timestamp: new Date().toISOString(),
  }),
  fetchFxRates: async () => outside.fxRates,
  fetchTickerInfoBatch: async () => ({}),
}));
vi.mock("../../core/files/saveFile", () => ({
  saveFile: async (content: string, filename: string) => {
    outside.savedFiles.push(content);
    return { kind: "native-saved", filename };
  },
}));

/**
 * What outlives a page start: the storage and the keys. Everything else is thrown away with the
 * modules.
 */
interface Device {
  local: FakeLocalStorage;
  vault?: NewVault | undefined;
}

type Documents = Partial<Record<DataKey, unknown>>;

function deviceWith(documents: Documents, vault?: NewVault): Device {
  const local = new FakeLocalStorage();
  for (const [key, document] of Object.entries(documents)) {
    local.putDocument(key as DataKey, document);
  }
  // The vault only travels along with the storage; `openPage` hands it to the fresh modules.
  return { local, vault };
}

/** The application as it starts on a device, once its quotes have come. */
async function openPage({ local, vault }: Device) {
  // The stores are module state. Without the reset, the second device would show what the first
  // one had loaded.
  vi.resetModules();
  // This comes before the application's modules are imported again, so whatever they read at load
  // or in `init` belongs to this device. `configurable` lets the next call replace the property;
  // without it, the second definition would raise.
  Object.defineProperty(globalThis, "localStorage", { value: local, configurable: true });
  // Imported here and not at the top, because a static import would still give the instance from
  // before the reset.
  const holders = await import("../../core/storage/vaultHolders");
  // Both holders are set before any store starts, since `init` may already have to read encrypted
  // documents.
  holders.setVaultMeta(vault?.meta ?? null);
  holders.setUnlockedVault(vault?.vault ?? null);
  await (await import("../../i18n/i18n")).startTranslator("fr");
  const { portfolioStore } = await import("../../core/portfolio/portfolioStore");
  const { transactionStore } = await import("../../core/journal/transactionStore");
  const { wealthStore } = await import("../../core/wealth/wealthStore");
  const { liabilitiesStore } = await import("../../core/wealth/liabilitiesStore");
  const { reconciliationStore } = await import("../reconciliation/reconciliationStore");
  for (const store of [
    portfolioStore,
    transactionStore,
    wealthStore,
    liabilitiesStore,
    reconciliationStore,
  ]) {
    await store.getState().init();
  }
  await new Promise((resolve) => setTimeout(resolve, 5)); // a refresh begins after the start
  // The flag is also false before the refresh has begun, so without the pause above this check
  // could pass at once and the figures would be read too early.
  await vi.waitFor(() => expect(portfolioStore.getState().backgroundRefreshing).toBe(false));
  return {
    portfolio: portfolioStore.getState(),
    holdings: (await import("../../testing/holdings")).currentHoldings(),
    wealthItems: wealthStore.getState().items,
    liabilities: liabilitiesStore.getState().liabilities,
    months: reconciliationStore.getState().months,
  };
}

/** To the cent: what the overview, each account and the net worth show. */
async function figuresOn(device: Device) {
  // This is more than a reading: it starts the page anew, so the figures come from what was stored
  // and not from what a store still had in memory. The calculations are static imports that the
  // reset doesn't replace; the device's state reaches them as arguments.
  const { portfolio, holdings, wealthItems, liabilities, months } = await openPage(device);
  const { accounts, quotes, fxRates } = portfolio;
  const derived = deriveAccountsFromJournal(holdings);
  // Archived accounts get no figures of their own, though `overviewFigures` still receives them in
  // `derived`.
  const active = derived.filter(({ archivedAt }) => !archivedAt);
  const held = openPositionsOfActiveAccounts(deriveEffectivePositions(holdings), accounts).map(
    (position) => valuePosition(position, quotes[position.ticker], fxRates),
  );
  const overview = overviewFigures(held, derived, FISCAL_RATES_DEFAULT);
  const figures = {
    overview,
    accounts: Object.fromEntries(
      active.map((account) => [
        account.id,
        {
          ...computeAccountStats(
            positionsOfAccount(held, account.id),
            account,
            FISCAL_RATES_DEFAULT,
          ),
          cash: account.liquidites,
          contributions: account.apportsNets,
        },
      ]),
    ),
    netWorth: computeNetWorth({
      financialAssetsEur: overview.totalAssets,
      wealthItems,
      liabilities,
      todayIso: new Date().toISOString(),
      fxRates,
    }),
    clearedAtBank: wealthItems.map(({ id, reconcileStartMonth }) =>
      cumulativePointedBalance(months, id, currentMonth(), reconcileStartMonth),
    ),
  };
  // Rounding hides the noise of floating-point sums, which may be added up in another order after
  // a transfer. The passage through JSON also turns -0 into 0, which `toEqual` would tell apart:
  // -0.001 rounds to -0 and is written as 0.
  return JSON.parse(
    JSON.stringify(figures, (_, value) =>
      typeof value === "number" ? Math.round(value * 100) / 100 : value,
    ),
  );
}

/** Puts a backup in the place of what the device holds, and gives the copy that it saved before. */
async function receive(device: Device, content: unknown): Promise<unknown> {
  // Opens the receiving page first, so that the restore imported below writes to this device and
  // not to the sender.
  await openPage(device);
  // The reload does nothing here. The stores keep their old state after the restore, and the
  // caller has to open the page again to see what arrived.
  vi.stubGlobal("location", { reload: () => {} });
  // Emptied so that the first entry is the safety copy; the file way has already put its own file
  // in this list.
  outside.savedFiles.length = 0;
  const { restoreWithSafety } = await import("./restoreFlow");
  const options = { confirm: async () => true, safetyCopy: "required" } as const;
  expect(await restoreWithSafety(content, options)).toEqual({ status: "restored" });
  return JSON.parse(outside.savedFiles[0] ?? "");
}

/**
 * Each way reads from the page that is open when it is called and returns the content as the
 * receiver would have it after reading, assembling or opening it.
 */
const ways: Record<string, () => Promise<unknown>> = {
  file: async () => {
    const { buildBackup } = await import("./backupFile");
    const { downloadBackup, readBackupFile } = await import("./backupTransport");
    await downloadBackup(await buildBackup("portfolio"));
    // The last file saved is the one just downloaded; older ones may still be there from earlier
    // cases.
    return readBackupFile(new Blob([outside.savedFiles.at(-1) ?? ""]));
  },
  "QR codes": async () => {
    const { snapshotInCodes } = await import("./transfer/qr/snapshotInCodes");
    const { assembleQrChunks, parseQrChunk } = await import("./transfer/qr/qrPayload");
    const { texts, leftOut } = await snapshotInCodes("012345");
    // If the codes had to leave something out, the figures could differ for that reason alone, so
    // it is ruled out first.
    expect(leftOut).toEqual([]);
    return JSON.parse(await assembleQrChunks(texts.map(parseQrChunk), "012345"));
  },
  network: async () => {
    const { buildBackup } = await import("./backupFile");
    const { openBackupPacket, sealBackupPacket } = await import("./transfer/network/sealedPacket");
    const { generateLanSecrets } = await import("./transfer/network/pairingCode");
    // One key serves both ends, as it would once two devices are paired.
    const { key } = generateLanSecrets();
    return openBackupPacket(await sealBackupPacket(await buildBackup("full"), key), key);
  },
};

const account = (id: string, type: string, fields = {}) => ({
  id,
  type,
  label: id,
  currency: "EUR",
  liquidites: 0,
  apportsNets: 0,
  createdAt: "2015-03-02",
  ownerId: "moi",
  ...fields,
});

/**
 * `compte` is "PEA" for pea-default alone and "CTO" for every other account, even `av` and
 * `metal`. The tests find the account by `compteId`.
 */
const line = (ticker: string, compteId: string, fields = {}) => ({
  ticker,
  nom: ticker,
  quantite: 2,
  prixRevient: 100,
  stopLoss: null,
  devise: "EUR",
  type: "ACTION",
  compte: compteId === "pea-default" ? "PEA" : "CTO",
  compteId,
  ...fields,
});

/** Thirty months of one bank account; what was never ticked waits since the second of them. */
function reconciledMonths() {
  // Going back 29 months gives thirty with the current one: from 2026-12, the first is 2024-07.
  const first = addMonths(currentMonth(), -29);
  let openingBalance = 500;
  return Array.from({ length: 30 }, (_, index) => {
    const month = addMonths(first, index);
    const entry = (id: string, amount: number, pointed: boolean): ReconciliationEntry => ({
      id,
      label: id,
      amount,
      date: `${month}-05`,
      pointed,
      source: "manual",
    });
    // The cheque stays unticked at indexes 1, 8, 15, 22 and 29, so five times 12.35, or 61.75, is
    // waiting, the last of it in the current month.
    const entries = [entry("pay", 40.1, true), entry("cheque", -12.35, index % 7 !== 1)];
    // Takes the opening balance before the next line moves it on to the following month.
    const record = { accountId: "bank", month, openingBalance, entries, realBankBalance: null };
    // Each month adds 27.75, rounded so that no error builds up: 500, 527.75, 555.50 and so on.
    // After thirty months it stands at 1,332.50, the value that `SENT` gives its bank account.
    openingBalance = Math.round((openingBalance + 40.1 - 12.35) * 100) / 100;
    return { ...record, updatedAt: `${month}-28` };
  });
}

const wealthItem = (id: string, category: string, value: number) => ({
  id,
  label: id,
  category,
  value,
  devise: "EUR",
  createdAt: "2020-01-01T00:00:00.000Z",
  updatedAt: "2020-01-01T00:00:00.000Z",
});

/**
 * Holds cases that are easily lost on the way: lines valued by hand, two lines of one ticker in
 * one account that differ by their id, and an archived account that still has a line and cash. The
 * cash of cto-default is typed as 0 and comes from the journal: 3,000 deposited less 950 for NVDA
 * leaves 2,050 €.
 */
const SENT: Documents = {
  portfolio: {
    positions: [
      line("SU.PA", "pea-default", { quantite: 3, prixRevient: 150 }),
      line("FONDS-EURO", "av", {
        quantite: 1,
        prixRevient: 9_000,
        valorisationManuelle: true,
        coursManuel: 10_250.4,
      }),
      line("OR", "metal", { id: "bar-1", valorisationManuelle: true, coursManuel: 71 }),
      line("OR", "metal", { id: "bar-2", valorisationManuelle: true, coursManuel: 72 }),
      line("MC.PA", "old", { quantite: 9 }),
    ],
    accounts: [
      account("pea-default", "pea"),
      account("cto-default", "cto"),
      account("av", "av", { liquidites: 120, apportsNets: 9_120 }),
      account("metal", "metaux", { apportsNets: 400 }),
      account("old", "cto", { liquidites: 77, archivedAt: "2025-01-01" }),
    ],
  },
  transactions: [
    cash("CASH_DEPOSIT", 5_000),
    buy(20, 1_006.9),
    dividend(23.71),
    sell(7, 431.2),
    cash("CASH_DEPOSIT", 3_000, { accountId: "cto-default" }),
    // 1,000 $ at 0.95 €, of which 0.80 € are left: half of the gain in dollars is lost in euros.
    buy(10, 950, {
      accountId: "cto-default",
      ticker: "NVDA",
      deviseInstrument: "USD",
      fxRate: 0.95,
      priceLocal: 100,
    }),
  ],
  wealth_items: [
    wealthItem("house", "real_estate", 250_000),
    wealthItem("bank", "checking", 1_332.5),
  ],
  liabilities: [
    {
      id: "loan",
      label: "loan",
      type: "mortgage",
      principal: 90_000,
      annualRatePct: 2,
      termMonths: 240,
      startDate: "2022-04-01",
      dayOfMonth: 5,
      devise: "EUR",
      createdAt: "2022-04-01",
    },
  ],
  reconciliation: { templates: [], months: reconciledMonths() },
};

/** Quotes so fresh that an ordinary start would ask for none. */
const freshQuotes = () => ({
  quotes: outside.quotesOf(["MC.PA", "TTE.PA"]),
  fxRates: outside.fxRates,
  lastUpdate: new Date().toISOString(),
});

/**
 * Typed figures without a journal: 653 paid in, 600 of it in the line and 53 left in cash. The
 * stored quotes lack SU.PA and NVDA and the update at the start is switched off, yet after a
 * transfer those two must be valued as on the sender.
 */
const byHand = (): Documents => ({
  portfolio: {
    positions: [line("MC.PA", "pea-default", { quantite: 1, prixRevient: 600 })],
    accounts: [account("pea-default", "pea", { liquidites: 53, apportsNets: 653 })],
  },
  wealth_items: [wealthItem("boat", "other", 4_000)],
  history: freshQuotes(),
  settings: { autoUpdateAuLancement: false },
});
/**
 * The opposite case: no typed line at all, so what is held comes from the journal, and 2,000 less
 * 1,900 leaves 100 € in cash.
 */
const withJournal = (): Documents => ({
  portfolio: { positions: [], accounts: [account("pea-default", "pea")] },
  transactions: [cash("CASH_DEPOSIT", 2_000), buy(30, 1_900)],
  history: freshQuotes(),
});

let vault: NewVault;
/**
 * Functions, because `vault` is still unset when the cases are listed and is only filled by
 * `beforeAll`. In the last one the portfolio with a journal replaces the typed one, while the boat
 * and the settings remain.
 */
const receivers: Record<string, () => Device> = {
  empty: () => deviceWith({}),
  "typed figures": () => deviceWith(byHand()),
  "with a journal": () => deviceWith(withJournal()),
  "with a vault": () => deviceWith({ ...byHand(), ...withJournal() }, vault),
};

beforeAll(async () => {
  vault = await createVault("1234");
  vi.spyOn(console, "info").mockImplementation(() => {});
});

// Takes back the stub of `location` only. The localStorage set by `openPage` stays until the next
// page replaces it.
afterEach(() => vi.unstubAllGlobals());

/**
 * Three ways to four receivers make twelve cases.
 */
const cases = Object.keys(ways).flatMap((way) =>
  Object.keys(receivers).map((receiver) => ({ way, receiver })),
);

test.each(cases)("by $way to a device $receiver, and back", async ({ way, receiver }) => {
  const sender = deviceWith(SENT);
  const sent = await figuresOn(sender);
  // Two empty devices would be equal too. The house alone brings 250,000 and the loan takes at
  // most 90,000, so a lower figure means that the sender wasn't loaded.
  expect(sent.netWorth.netWorth).toBeGreaterThan(100_000);
  // Has to run while the sender's page is still the open one; the next `figuresOn` switches to the
  // receiver.
  const content = await ways[way]?.();

  const device = receivers[receiver]?.() ?? sender;
  const before = await figuresOn(device);
  const copy = await receive(device, content);
  expect(await figuresOn(device)).toEqual(sent);
  // The safety copy is a backup like any other and goes back by the same restore.
  await receive(device, copy);
  expect(await figuresOn(device)).toEqual(before);
});

test("what is entered on the other device comes on top of what the codes brought", async () => {
  const sender = deviceWith(SENT);
  const sent = await figuresOn(sender);
  const content = await ways["QR codes"]?.();
  const device = deviceWith({});
  await receive(device, content);

  // The stores still hold the state from before the restore, so the page is opened again before
  // anything is entered.
  await openPage(device);
  const { enteringInJournal } = await import("../../core/portfolio/entering/enteringInJournal");
  const { changeTogether } = await import("../../core/storage/changeTogether");
  for (const accountId of ["pea-default", "cto-default"]) {
    const date = dateOfManualEntry(dayKey(new Date()));
    const deposit = cash("CASH_DEPOSIT", 100, { accountId, date });
    // One deposit after the other, so that the second is worked out on a journal that already has
    // the first.
    await changeTogether(await enteringInJournal([deposit]));
  }
  const { overview } = await figuresOn(device);
  // Two deposits of 100. They must add to the cash that the codes brought and not take its place.
  expect(overview.cash - sent.overview.cash).toBeCloseTo(200);
  expect(overview.netContributions - sent.overview.netContributions).toBeCloseTo(200);
  // A deposit raises cash and contributions by the same amount, so gains and latent tax have to
  // stay where they were.
  expect(overview).toMatchObject({
    gain: sent.overview.gain,
    unrealizedGain: sent.overview.unrealizedGain,
    latentTax: sent.overview.latentTax,
  });
});

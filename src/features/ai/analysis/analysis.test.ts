/*
 * Runs the AI analyses from provider answer to stored document, with only the relay to the network
 * replaced by mocks. Runs go through the real `analysisStore`, so they also exercise answer
 * reading, document writing and error texts. Storage is a fake local storage that can be made
 * full, and `storage.whenWritable` can be held back to imitate a locked vault. The document stores
 * outlive a single test, which is why they are emptied before each run test. The interface
 * language is shared too: French is set first, and the last test leaves it in English.
 */
import { beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { storage } from "../../../core/storage/storage";
import { i18n } from "../../../i18n/i18n";
import { type FakeLocalStorage, installLocalStorage } from "../../../testing/browserStorage";
import { normalizeConfidence, normalizeVerdict } from "../../scoring/verdicts";
import { translateAiError } from "../errors";
import { analysisStore } from "./analysisStore";
import { ANALYSIS_DOCUMENTS } from "./documents";
import { keepNewestProviders, migrateStockAnalyses, withUnreadable } from "./stored";
import { filterThematicGems } from "./thematicFinds";

/**
 * `vi.mock` is lifted above the imports, so the mocks that its factory uses must be created by
 * `vi.hoisted` or they wouldn't exist yet.
 */
const relay = vi.hoisted(() => ({ post: vi.fn(), get: vi.fn() }));
// Everything else that the relay module exports stays real; only the `relay` object is swapped.
vi.mock(import("../../../platform/relayClient"), async (importOriginal) => ({
  ...(await importOriginal()),
  relay: relay as never,
}));

// Several expectations match French wording, such as "Clé API" or "affiché", and would fail under
// another language.
beforeAll(() => i18n.changeLanguage("fr"));

describe("what providers call their verdicts", () => {
  // "Défavorable" and "Peu favorable" both contain "favorable", yet must not be read like "Très
  // favorable". Empty text and values that aren't text fall back to "conserver".
  it.each([
    ["Peu favorable", "alleger"],
    ["Défavorable", "vendre"],
    ["Strong-Buy", "renforcer"],
    ["Très favorable", "conserver"],
    ["ne pas vendre", "vendre"],
    ["", "conserver"],
    [3, "conserver"],
  ])("%s is %s", (text, verdict) => expect(normalizeVerdict(text)).toBe(verdict));

  it("reads a confidence, the highest family first", () => {
    // "Medium-High" names two levels and gives the higher one; a missing confidence counts as
    // "moyenne".
    const texts = ["Très élevée", "Medium-High", undefined, "low"];
    expect(texts.map(normalizeConfidence)).toEqual(["elevee", "elevee", "moyenne", "faible"]);
  });
});

describe("stored analyses", () => {
  const valid = { verdict: "conserver", points_cles: [], risques: [], date: "2026-01-01" };

  it("from before there was a choice of provider are filed under their provider; what can't be shown stays stored", () => {
    // The first entry has the old flat shape, the second holds one good and one bad provider, and
    // the last two can't be read at all.
    const stored = {
      "PEA-AI.PA": valid,
      "CTO-NVDA": { gemini: valid, groq: { verdict: "x" } },
      "CTO-BAD": { verdict: "" },
      junk: 3,
    };
    const { map, unreadable } = migrateStockAnalyses(stored);
    expect(map).toEqual({
      "PEA-AI.PA": { anthropic: { ...valid, provider: "anthropic" } },
      "CTO-NVDA": { gemini: valid },
    });
    // The three are the groq entry of CTO-NVDA, the whole of CTO-BAD, and junk.
    expect(unreadable).toHaveLength(3);
    const written = withUnreadable(map, unreadable);
    expect(written).toMatchObject({ "CTO-NVDA": stored["CTO-NVDA"], junk: 3 });
    // Reading back what was written must give the same split, or each load and save would wear
    // away the stored data.
    expect(migrateStockAnalyses(written)).toEqual({ map, unreadable });
  });

  it("keep the newest providers", () => {
    // With room for two, b (March) and c (February) stay, newest first, and a (January) goes.
    const byProvider = { a: { date: "2026-01" }, b: { date: "2026-03" }, c: { date: "2026-02" } };
    expect(Object.keys(keepNewestProviders(byProvider, 2))).toEqual(["b", "c"]);
  });
});

describe("a run", () => {
  const stock = {
    ticker: "AI.PA",
    nom: "Air Liquide",
    cours: 170,
    devise: "EUR",
    compte: "PEA",
    type: "ACTION",
  } as const;
  const usage = { model: "m", input_tokens: 5, output_tokens: 5, operation: "stock" };
  const store = () => analysisStore.getState();
  let local: FakeLocalStorage;

  beforeEach(async () => {
    local = installLocalStorage();
    for (const document of ANALYSIS_DOCUMENTS) await document.getState().clearAll();
    portfolioStore.setState({ isDemoMode: false });
    // The article's link isn't http or https, so `safeNews` drops it and the kept analysis ends up
    // with an empty `news`.
    relay.get.mockResolvedValue({ articles: [{ titre: "N", url: "javascript:x" }] });
  });

  it("keeps its answer, with lists turned into text, and tells its own outcome", async () => {
    const analyse = {
      verdict: "Buy",
      synthese: ["Un", "deux"],
      points_cles: "x",
      provider: "groq",
    };
    relay.post.mockResolvedValueOnce({ success: true, analyse, usage });
    expect(await store().runAnalyseStock(stock, "key")).toEqual({ error: null });
    const kept = store().analysesParTicker["PEA-AI.PA"]?.groq;
    expect(kept).toMatchObject({
      verdict: "renforcer",
      synthese: "Un\ndeux",
      points_cles: [],
      news: [],
    });
    expect(local.document("stock_analyses")).toEqual({ "PEA-AI.PA": { groq: kept } });

    // A blank synthesis without key points counts as no answer. The error must reach both the
    // caller and the store, and the loading mark must still be cleared.
    relay.post.mockResolvedValueOnce({ success: true, analyse: { synthese: " " }, usage });
    const { error } = await store().runAnalyseStock(stock, "key");
    expect(error).toContain("AI.PA");
    expect(store()).toMatchObject({ error, loadingTicker: null });
  });

  it("shows a paid answer that couldn't be written, and writes it with the next", async () => {
    const answerOf = (provider: string) => ({
      success: true,
      analyse: { synthese: "Paid", provider },
      usage,
    });
    // The write fails after the answer has come, so the outcome has an error and `isUnsaved`,
    // while the analysis can still be read from the store.
    local.isFull = true;
    relay.post.mockResolvedValueOnce(answerOf("groq"));
    const outcome = await store().runAnalyseStock(stock, "key");
    expect(outcome).toEqual({ error: expect.stringMatching(/affiché.*plein/), isUnsaved: true });
    expect(store().analysesParTicker["PEA-AI.PA"]).toHaveProperty("groq");
    local.isFull = false;
    relay.post.mockResolvedValueOnce(answerOf("gemini"));
    await store().runAnalyseStock(stock, "key");
    const stored = local.document("stock_analyses");
    // Two providers in storage show that the second write also carried the groq answer that had
    // stayed in memory.
    expect(Object.keys(stored["PEA-AI.PA"] ?? {})).toHaveLength(2);
  });

  it("keeps a paid answer that comes while the vault is locked", async () => {
    let unlock = () => {};
    // A promise that stays pending until `unlock` is called holds the write back, as a locked
    // vault would.
    const opening = new Promise<void>((resolve) => {
      unlock = resolve;
    });
    const whenWritable = vi.spyOn(storage, "whenWritable").mockReturnValueOnce(opening);
    local.clear();
    const analyse = { synthese: "Paid", provider: "groq" };
    relay.post.mockResolvedValueOnce({ success: true, analyse, usage });
    const run = store().runAnalyseStock(stock, "key");
    // Waits until the run has reached its write; checking the storage sooner would prove nothing.
    await vi.waitFor(() => expect(whenWritable).toHaveBeenCalled());
    expect(local).toHaveLength(0);
    unlock();
    expect(await run).toEqual({ error: null });
    expect(Object.keys(local.document("stock_analyses")["PEA-AI.PA"])).toEqual(["groq"]);
    expect(local.document("usage")).not.toBeNull();
  });

  it("asks nobody without a key", async () => {
    // Earlier tests have already called the mock, so its count starts afresh here.
    relay.post.mockClear();
    expect((await store().runAnalyseStock(stock, "")).error).toContain("Clé API");
    expect(relay.post).not.toHaveBeenCalled();
  });

  it("adds thematic finds once, and remembers the theme", async () => {
    // Two spellings of one ticker count once, so three suggestions give two finds, even though the
    // request for quotes fails.
    const pepites = [{ ticker: "ASML.AS" }, { ticker: "asml.as" }, { ticker: "SU.PA" }];
    relay.post.mockImplementation(async (path: string) =>
      path.startsWith("/analyze") ? { success: true, pepites } : { articles: [] },
    );
    relay.get.mockRejectedValue(new Error("no quotes"));
    expect(await store().runThematicSearch(" robots ", "key")).toBe(2);
    expect(await store().runThematicSearch("Robots", "key")).toBe(0);
    // "robots" and "Robots" are one theme, remembered in the latest spelling.
    expect(store().thematicHistory).toEqual(["Robots"]);
    await store().toggleFavoritePepite("SU.PA");
    expect(store().pepites.filter(({ favorite }) => favorite)).toHaveLength(1);
  });
});

it("leaves out suggestions that no market quotes", async () => {
  // A price of 0 counts as not quoted, so B is dropped and A stays.
  const quotes = { A: { prix: 3 }, B: { prix: 0 } } as never;
  const found = await filterThematicGems([{ ticker: "A" }, { ticker: "B" }], [], async () => ({
    quotes,
  }));
  expect(found).toMatchObject({ kept: [{ ticker: "A" }], droppedNonQuotable: ["B"] });
});

it("translates errors for an English reader only", async () => {
  const message = "Quota atteint pour aujourd'hui, quota journalier";
  expect(translateAiError(message)).toBe(message);
  // Changes the language for whatever runs after it in this file, so tests that expect French must
  // come before.
  await i18n.changeLanguage("en");
  expect(translateAiError(message)).toBe(i18n.t("aiError.quotaDaily"));
  expect(translateAiError("HTTP 403")).toBe(i18n.t("aiError.invalidKey"));
  expect(translateAiError("Le serveur KVN n'a pas répondu à temps (/x).")).toBe(
    i18n.t("aiError.network"),
  );
  expect(translateAiError("Autre chose")).toBe("Autre chose");
});

import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, describe, expect, it, vi } from "vitest";
import type { RelayRequest } from "../router";
import { readFeed, selectArticles } from "./news";
import { aiRoutes } from "./routes";

/** A model server of our own that answers from a list, and remembers what it was asked. */
const replies: { status: number; body: unknown }[] = [];
const asked: { body: { model: string }; authorization: string | undefined }[] = [];
let server: Server;
let address: string;

beforeAll(async () => {
  server = createServer(async (request, response) => {
    const chunks: Buffer[] = [];
    for await (const chunk of request) chunks.push(chunk);
    const { authorization } = request.headers;
    asked.push({ body: JSON.parse(Buffer.concat(chunks).toString() || "{}"), authorization });
    const { status, body } = replies.shift() ?? { status: 500, body: {} };
    response.writeHead(status, { "content-type": "application/json" }).end(JSON.stringify(body));
  });
  await new Promise<void>((ready) => server.listen(0, "127.0.0.1", ready));
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => void server.close());

const reply = (content: string) => ({
  status: 200,
  body: {
    model: "m",
    choices: [{ message: { content } }],
    usage: { prompt_tokens: 10, completion_tokens: 5 },
  },
});

function call(route: string, body: Record<string, unknown>) {
  const request = {
    body: { provider: "ollama", apiKey: "local", model: "m", ollamaUrl: address, ...body },
    signal: new AbortController().signal,
  } as unknown as RelayRequest;
  return aiRoutes()[route]?.(request);
}

describe("an analysis", () => {
  const stock = { ticker: "AI.PA", nom: "Air Liquide", cours: 170, devise: "EUR", langue: "fr" };

  it("is asked once more when the answer doesn't fit, and both answers are counted", async () => {
    replies.push(reply("Voici :"), reply('```json\n{"verdict":"conserver","synthese":"ok"}\n```'));
    expect(await call("POST /analyze/stock", stock)).toMatchObject({
      success: true,
      analyse: { verdict: "conserver", provider: "ollama" },
      usage: { input_tokens: 20, output_tokens: 10, operation: "stock" },
    });
    expect(asked.at(-1)).toMatchObject({ body: { model: "m" }, authorization: undefined });
  });

  it("of a sector counts the articles of the last seven days", async () => {
    replies.push(reply('{"analyses":[{"ticker":"NEM","signal":"conserver"}]}'));
    const news = [1, 6, 9, 20].map((days) => ({
      date: new Date(Date.now() - days * 86_400_000).toISOString(),
    }));
    expect(await call("POST /analyze/sector", { secteur: "or", news })).toMatchObject({
      analyse: { fresh_count: 2 },
    });
  });

  it("is an error when no answer fits, and what was paid is still counted", async () => {
    replies.push(reply("{}"), reply("{}"));
    expect(await call("POST /analyze/sector", { secteur: "or" })).toMatchObject({
      success: false,
      usage: { input_tokens: 20 },
    });
  });
});

it.each([
  [{ secteur: "or", secteurLabel: "Or" }, "Or métal précieux"],
  [{ secteur: "or", secteurLabel: "Gold", langue: "en" }, "Gold"],
  [{ secteur: "thematic", secteurLabel: "or" }, "or"],
  [{ secteur: "terres_rares" }, "terres rares"],
])("news of %j are searched by %j", async (body, words) => {
  const news = vi.fn(async () => ({}));
  const sources = { news, ask: vi.fn(), installedModels: vi.fn() };
  await aiRoutes(sources)["POST /scrape/build-context"]?.({ body } as RelayRequest);
  expect(news).toHaveBeenCalledWith(words, expect.anything());
});

it("reads positions off pictures, and sends nothing that isn't one", async () => {
  const picture = "data:image/jpeg;base64,AA";
  replies.push(reply('{"positions":[{"ticker":"TTE.PA"}],"notes":"flou"}'));
  const body = { images: [picture, "https://a.example/x.png"], defaultCompte: "PEA" };
  expect(await call("POST /analyze/portfolio-from-images", body)).toMatchObject({
    success: true,
    positions: [{ ticker: "TTE.PA" }],
    notes: "flou",
    usage: { operation: "portfolio-import" },
  });
  const content = [expect.anything(), { type: "image_url", image_url: { url: picture } }];
  expect(asked.at(-1)).toMatchObject({ body: { messages: [{ content }] } });
});

it.each([
  [401, {}, "invalid_key", /invalide/],
  [400, [{ error: { message: "API key not valid. Pass a valid one." } }], "invalid_key", /Clé API/],
  [400, { error: "Incorrect API key provided: xa***" }, "invalid_key", /Clé API/],
  [400, { error: "Invalid model" }, "unknown", /a refusé/],
  [429, { error: "limit per day" }, "rate_limit", /journalier/],
  [429, {}, "rate_limit", /minute/],
  [503, {}, "unavailable", /indisponible/],
  [500, { error: "model requires more system memory" }, "unknown", /Mémoire/],
])("a key test tells status %i %j", async (status, body, kind, message) => {
  replies.push({ status, body });
  const result = await call("POST /diagnostic/test-key", {});
  expect(result).toMatchObject({ ok: false, status: kind, http_status: status });
  expect(result).toHaveProperty("message", expect.stringMatching(message));
});

it.each([
  ["openai", undefined],
  ["mistral", 16],
])("a key test asks %s for at most %s tokens", async (provider, max_tokens) => {
  const send = vi.spyOn(globalThis, "fetch").mockResolvedValueOnce(Response.json({ choices: [] }));
  expect(await call("POST /diagnostic/test-key", { provider })).toMatchObject({ ok: true });
  expect(JSON.parse(String(send.mock.lastCall?.[1]?.body)).max_tokens).toBe(max_tokens);
});

it("a broken entity or link costs its own article only, and a hostile feed no time", () => {
  const item = (title: string, link: string) =>
    `<item><title>${title}</title><link>${link}</link><pubDate>Mon, 21 Dec 2026 10:00:00 GMT</pubDate></item>`;
  const feed =
    item("L&#x27;Or &amp;amp; AT&amp;T &#99999999;", "https://a.example") +
    item("B", "https://[") +
    item("C", "https://c.example");
  expect(readFeed(feed, "x").map(({ titre }) => titre)).toEqual(["L'Or & AT&T &#99999999;", "C"]);
  const before = process.cpuUsage();
  for (const opening of ["<item>", "<item><title><![CDATA[", "<item><title><"]) {
    readFeed(`${opening.repeat(200_000)}</title></item>`, "x");
  }
  const { user } = process.cpuUsage(before);
  expect(user / 1000).toBeLessThan(10_000); // minutes when each opening is followed to the end
});

it("news are plain texts with web links, recent and without doubles", () => {
  const item = (title: string, link: string, day: string) =>
    `<item><title><![CDATA[${title}]]></title><link>${link}</link><pubDate>${day}</pubDate>` +
    "<description>&lt;b&gt;Gras&lt;/b&gt; &amp; net</description></item>";
  const xml = [
    item("A", "https://news.example/a", "Mon, 21 Dec 2026 10:00:00 GMT"),
    item("A", "https://news.example/b", "Mon, 21 Dec 2026 09:00:00 GMT"),
    item("Vieux", "https://news.example/c", "Mon, 05 Jan 2026 10:00:00 GMT"),
    item("Piège", "javascript:alert(1)", "Mon, 21 Dec 2026 10:00:00 GMT"),
  ].join("");
  const found = readFeed(xml, "google-news");
  expect(selectArticles(found, Date.parse("2026-12-22"))).toEqual({
    articles: [
      {
        titre: "A",
        url: "https://news.example/a",
        extrait: "Gras & net",
        source: "news.example",
        date: "2026-12-21T10:00:00.000Z",
      },
    ],
    sources_stats: { "google-news": 1 },
  });
});

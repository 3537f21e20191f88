/*
 * Runs the AI routes from request body to result against a local HTTP server that fetch is
 * diverted to, so no provider is reached. A test queues replies, invokes a route through call,
 * then compares the result and, where it matters, the requests that were recorded. Replies are
 * used up in the order in which the code under test sends its requests, so a route that asks twice
 * needs two of them. Both lists are shared by the tests and emptied before each one.
 */
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { afterAll, beforeAll, beforeEach, describe, expect, it, vi } from "vitest";
import { translateAiError } from "../../src/features/ai/errors";
import { i18n } from "../../src/i18n/i18n";
import type { RelayRequest } from "../router";
import { aiRoutes } from "./routes";

/** Stands in for every provider: it answers from a list, and remembers what it was asked. */
const replies: { status: number; body: unknown }[] = [];
/**
 * The url is the address that the code meant to reach, not that of the local server which received
 * the request.
 */
const asked: { url: string; body: Record<string, unknown>; authorization: string | undefined }[] =
  [];
let server: Server;

// The order matters: the server must listen before fetch is replaced, because the replacement
// needs its port.
beforeAll(async () => {
  server = createServer(async (request, response) => {
    const chunks: Buffer[] = [];
    for await (const chunk of request) chunks.push(chunk);
    const { authorization, "x-asked": url } = request.headers;
    // JSON.parse throws on an empty text, so a request without a body is recorded as an empty
    // object.
    const body = JSON.parse(Buffer.concat(chunks).toString() || "{}");
    asked.push({ url: String(url), body, authorization });
    // A request beyond the last queued reply gets a 500 at once, so code that asks more often than
    // a test planned for still comes to an end.
    const reply = replies.shift() ?? { status: 500, body: {} };
    response.writeHead(reply.status, { "content-type": "application/json" });
    response.end(JSON.stringify(reply.body));
  });
  // Port 0 lets the system pick a free port, which address() can tell only once the server
  // listens.
  await new Promise<void>((ready) => server.listen(0, "127.0.0.1", ready));
  const { port } = server.address() as AddressInfo;
  // The real fetch is kept before the spy takes its place: a mock that called globalThis.fetch
  // would call itself without end.
  const send = globalThis.fetch;
  vi.spyOn(globalThis, "fetch").mockImplementation((url, init) => {
    // The intended address travels in a header of its own, since the request goes elsewhere. The
    // spread relies on headers being a plain object, as poster in chat.ts gives them; a Headers
    // instance would lose its entries here.
    const headers = { ...(init?.headers as Record<string, string>), "x-asked": String(url) };
    return send(`http://127.0.0.1:${port}`, { ...init, headers });
  });
});
afterAll(() => void server.close());
beforeAll(() => i18n.changeLanguage("en"));
// Emptied in place, because the server's handler and the tests hold the same two arrays. A reply
// left over from one test would otherwise answer the next one's first request.
beforeEach(() => {
  replies.length = 0;
  asked.length = 0;
});

const answer = (body: unknown) => ({ status: 200, body });
/**
 * A reply in the shape of a chat completion. It reports 10 tokens in and 5 out, so a total tells
 * how many answers were counted: 20 and 10 mean two.
 */
const reply = (content: unknown, finish_reason = "stop") =>
  answer({
    model: "m",
    choices: [{ message: { role: "assistant", content }, finish_reason }],
    usage: { prompt_tokens: 10, completion_tokens: 5 },
  });

/**
 * Fields of body override the defaults, so a test names another provider or model just by passing
 * it. The cast hides that nothing but body and signal is set: a route that reads another field of
 * the request gets undefined.
 */
function call(route: string, body: Record<string, unknown>) {
  const request = {
    body: { provider: "groq", apiKey: "key", model: "m", ...body },
    signal: new AbortController().signal,
  } as unknown as RelayRequest;
  return aiRoutes()[route]?.(request);
}

describe("an analysis", () => {
  const stock = { ticker: "AI.PA", nom: "Air Liquide", cours: 170, devise: "EUR", langue: "fr" };

  it("is asked once more when the answer doesn't fit, and both answers are counted", async () => {
    // The first answer holds no JSON and the second wraps it in a Markdown fence, so this covers
    // both the repeated question and the unwrapping. Usage adds up to 10 + 10 and 5 + 5.
    replies.push(reply("Voici :"), reply('```json\n{"verdict":"conserver","synthese":"ok"}\n```'));
    expect(await call("POST /analyze/stock", stock)).toMatchObject({
      success: true,
      analyse: { verdict: "conserver", provider: "groq" },
      usage: { input_tokens: 20, output_tokens: 10, operation: "stock" },
    });
    expect(asked.at(-1)).toMatchObject({ body: { model: "m" }, authorization: "Bearer key" });
  });

  it("of a sector counts the articles of the last seven days", async () => {
    replies.push(reply('{"analyses":[{"ticker":"NEM","signal":"conserver"}]}'));
    // Articles aged 1, 6, 9 and 20 days: the first two are within seven days, hence a fresh_count
    // of 2.
    const news = [1, 6, 9, 20].map((days) => ({
      date: new Date(Date.now() - days * 86_400_000).toISOString(),
    }));
    expect(await call("POST /analyze/sector", { secteur: "or", news })).toMatchObject({
      analyse: { fresh_count: 2 },
    });
  });

  it("is an error when no answer fits, and what was paid is still counted", async () => {
    // An empty object is valid JSON but lacks what an analysis needs. Two replies are queued
    // because the question is repeated once, and the 20 input tokens show that both were counted.
    replies.push(reply("{}"), reply("{}"));
    expect(await call("POST /analyze/sector", { secteur: "or" })).toMatchObject({
      success: false,
      usage: { input_tokens: 20 },
    });
  });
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
  // toMatchObject compares arrays by length too, so a third part, made from the web address, would
  // fail the test.
  const content = [expect.anything(), { type: "image_url", image_url: { url: picture } }];
  expect(asked.at(-1)).toMatchObject({ body: { messages: [{ content }] } });
});

describe("the answer is read", () => {
  // The two texts differ in their verdict, so a case that read the thought instead of the answer
  // would give "vendre" and fail.
  const json = '{"verdict":"conserver","synthese":"ok"}';
  const thought = '{"verdict":"vendre","synthese":"hm"}';

  // The first case cuts the JSON after 9 characters, within the key "verdict", so it parses only
  // if the text blocks are joined with nothing between them. The third has a closing tag without
  // an opening one.
  it.each([
    {
      name: "out of blocks, of which some are thoughts or sources",
      provider: "mistral",
      body: reply([
        { type: "thinking", thinking: [{ type: "text", text: thought }] },
        { type: "text", text: json.slice(0, 9) },
        { type: "reference", reference_ids: [1] },
        { type: "text", text: json.slice(9) },
      ]).body,
    },
    {
      name: "without what the model thinks aloud",
      provider: "groq",
      body: reply(`<think>\n${thought}\n</think>\n\n${json}`).body,
    },
    {
      name: "without thoughts that the model's template has opened",
      provider: "openrouter",
      body: reply(`${thought}</think>${json}`).body,
    },
    {
      name: "beside the pages that a search has found",
      provider: "perplexity",
      body: {
        status: "completed",
        model: "perplexity/sonar",
        error: null,
        output: [
          { type: "search_results", results: [{ id: 1, url: "https://a.example", snippet: "{}" }] },
          {
            type: "message",
            role: "assistant",
            content: [{ type: "output_text", text: json, annotations: [] }],
          },
        ],
        usage: { input_tokens: 10, output_tokens: 5, total_tokens: 15 },
      },
    },
  ])("$name", async ({ provider, body }) => {
    // The body is sent as it stands, since the Perplexity case has another shape than a chat
    // completion. Both shapes must lead to the same usage of 10 and 5.
    replies.push(answer(body));
    expect(await call("POST /analyze/stock", { provider, ticker: "AI.PA" })).toMatchObject({
      success: true,
      analyse: { verdict: "conserver", synthese: "ok" },
      usage: { input_tokens: 10, output_tokens: 5, provider },
    });
  });
});

it.each([
  ["sonar", { model: "perplexity/sonar" }],
  ["sonar-pro", { preset: "fast" }],
  ["sonar-reasoning-pro", { preset: "medium" }],
])("Perplexity's %s is asked for by its new name, and searches the web", async (model, named) => {
  // No reply is queued, so the server answers 500 and the result is ignored: the request alone is
  // compared. The list must equal a single entry, which also shows that this failure isn't
  // followed by a second request.
  await call("POST /analyze/stock", { provider: "perplexity", model });
  expect(asked).toEqual([
    {
      url: "https://api.perplexity.ai/v1/responses",
      authorization: "Bearer key",
      body: { ...named, input: expect.any(String), tools: [{ type: "web_search" }] },
    },
  ]);
});

it("an answer that was cut isn't paid for twice", async () => {
  // The finish reason "length" marks an answer that hit its limit. Unlike one that merely doesn't
  // fit, it leads to no second question, yet its 5 output tokens are counted.
  replies.push(reply('{"positions":[{"ticker":"TTE.PA"},{"tick', "length"));
  expect(await call("POST /analyze/portfolio-from-text", { text: "a;b" })).toMatchObject({
    success: false,
    error: expect.stringContaining("coupée"),
    usage: { output_tokens: 5 },
  });
  expect(asked).toHaveLength(1);
});

describe("a model on the user's own machine", () => {
  const local = { provider: "ollama", ollamaUrl: "192.168.1.50:11434/v1/" };
  // The reply to /api/show, which is asked first. The key of the context length starts with the
  // architecture's name, so it has to be put together from the other field.
  const model = (length: number) =>
    answer({ model_info: { "general.architecture": "qwen2", "qwen2.context_length": length } });
  // The reply to /api/chat, with token counts under other names than a chat completion has. Its
  // thinking is a lone brace, which would spoil the JSON if it were joined to the content.
  const said = (prompt_eval_count: number) =>
    answer({
      model: "m",
      message: { role: "assistant", content: '{"positions":[]}', thinking: "{" },
      done_reason: "stop",
      prompt_eval_count,
      eval_count: 200,
    });
  // A line has 35 characters, so the 400 repeats used below make a text of 14,000.
  const line = "AIR LIQUIDE;FR0000120073;12;150,20\n";

  it("gets room for a long document and for what it says of it", async () => {
    replies.push(model(131_072), said(9_000));
    const text = line.repeat(400);
    expect(await call("POST /analyze/portfolio-from-text", { ...local, text })).toMatchObject({
      success: true,
      usage: { input_tokens: 9_000, output_tokens: 200 },
    });
    expect(asked.map(({ url }) => url)).toEqual([
      "http://192.168.1.50:11434/api/show",
      "http://192.168.1.50:11434/api/chat",
    ]);
    // Object() turns missing options into an empty object, so the expectations fail rather than
    // the destructuring. The window must exceed 20,000 tokens but never the 131,072 that the model
    // reports.
    const { num_ctx } = Object(asked[1]?.body.options);
    expect(num_ctx).toBeGreaterThan(20_000);
    expect(num_ctx).toBeLessThanOrEqual(131_072);
  });

  it("that has read only a part of it says so", async () => {
    // The prompt count equals the whole window of 8,192 tokens, which is taken as a sign that the
    // text was cut, even though the answer itself is valid JSON.
    replies.push(model(8_192), said(8_192));
    const text = line.repeat(400);
    expect(await call("POST /analyze/portfolio-from-text", { ...local, text })).toMatchObject({
      success: false,
      error: expect.stringContaining("trop longue pour m"),
    });
  });

  it("gets pictures as it wants them", async () => {
    replies.push(model(131_072), said(100));
    // The data URL loses everything up to its comma, leaving bare base64. The chat is asked[1], as
    // asked[0] is the question about the model.
    const images = ["data:image/jpeg;base64,AAAA"];
    await call("POST /analyze/portfolio-from-images", { ...local, images });
    expect(asked[1]?.body).toMatchObject({ messages: [{ images: ["AAAA"] }] });
  });
});

const error = (message: string, fields = {}) => ({ error: { message, ...fields } });

// The status alone doesn't decide the kind: 429 appears here as rate_limit, no_credit and
// too_long, and 400 as a bad key, an empty account, a long text or unknown. The bodies vary as
// well, with the error as a string, as an object or within an array.
it.each([
  [401, {}, "invalid_key", /invalide/],
  [400, [error("API key not valid. Pass a valid one.")], "invalid_key", /Clé API/],
  [400, { error: "Incorrect API key provided: xa***" }, "invalid_key", /Clé API/],
  [403, error("Your API key was reported as leaked."), "invalid_key", /Clé API/],
  [403, error("This endpoint is no longer available."), "unknown", /a refusé/],
  [400, { error: "Invalid model" }, "unknown", /a refusé/],
  [429, { error: "limit per day" }, "rate_limit", /journalier/],
  [429, {}, "rate_limit", /minute/],
  [503, {}, "unavailable", /indisponible/],
  [504, error("The model took too long to answer."), "unavailable", /indisponible/],
  [500, { error: "model requires more system memory" }, "unknown", /Mémoire/],
  // An empty account
  [401, error("You exceeded your quota", { type: "insufficient_quota" }), "no_credit", /Crédit/],
  [429, error("Check your plan", { code: "insufficient_quota" }), "no_credit", /Crédit/],
  [400, error("Your credit balance is too low to access the API."), "no_credit", /Crédit/],
  [403, { error: "Your team doesn't have any credits yet." }, "no_credit", /Crédit/],
  // Too many requests, though they speak of quotas, credits and tokens
  [
    429,
    [error("You exceeded your current quota. Metric: free_tier_input_token_count, limit: 9000")],
    "rate_limit",
    /minute/,
  ],
  [429, error("free-models-per-day. Add 10 credits to unlock 1000"), "rate_limit", /journalier/],
  // A text that is too long
  [400, error("Too much", { code: "context_length_exceeded" }), "too_long", /trop longue/],
  [400, error("prompt is too long: 210000 tokens > 200000 maximum"), "too_long", /trop longue/],
  [413, error("Request too large, on tokens per minute (TPM)"), "too_long", /trop longue/],
  [429, error("Request too large, on tokens per min (TPM)"), "too_long", /trop longue/],
])("a key test tells status %i %j", async (status, body, kind, message) => {
  replies.push({ status, body });
  const result = await call("POST /diagnostic/test-key", {});
  expect(result).toMatchObject({ ok: false, status: kind, http_status: status });
  expect(result).toHaveProperty("message", expect.stringMatching(message));
  // The relay's messages are French. One that translateAiError doesn't know would come back
  // unchanged, so a new wording needs its translation too.
  const { message: told } = result as { message: string };
  expect(translateAiError(told)).not.toBe(told); // an English reader has his own sentence
});

// A code within the body replaces the HTTP status, even when it is a string: "402" becomes 402.
// The last case has no code, so it stays at 200 and is recognised by its words.
it.each([
  [error("No auth credentials found", { code: 401 }), "invalid_key", 401],
  [error("Insufficient credits", { code: "402" }), "no_credit", 402],
  [{ choices: [{ error: { code: 429, message: "Slow down" } }] }, "rate_limit", 429],
  [{ status: "failed", output: [], ...error("Rate limit exceeded") }, "rate_limit", 200],
])("a failure within an answer of 200 is one: %j", async (body, status, http_status) => {
  replies.push(answer(body));
  const result = await call("POST /diagnostic/test-key", {});
  expect(result).toMatchObject({ ok: false, status, http_status });
});

it("a key test asks as an analysis does: without a limit, and for an answer that can be read", async () => {
  replies.push(reply('{"ok": true}'), reply("Bonjour !"));
  expect(await call("POST /diagnostic/test-key", {})).toMatchObject({ ok: true, status: "valid" });
  // The exact list of keys shows that no token limit or other setting is sent along.
  expect(Object.keys(asked[0]?.body ?? {})).toEqual(["model", "messages"]);
  expect(await call("POST /diagnostic/test-key", {})).toMatchObject({ ok: false });
});

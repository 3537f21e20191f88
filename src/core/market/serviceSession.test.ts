import { expect, test } from "vitest";
import type { HttpAnswer, HttpClient, HttpOptions } from "./httpClient";
import { createServiceSession } from "./serviceSession";

const HOSTS = {
  api: "https://api.service.test",
  site: "https://www.service.test",
  consentHost: "consent.service.test",
  cookie: "https://cookie.service.test/",
  domain: "service.test",
};
const QUOTES = `${HOSTS.api}/quotes`;

type Reply = Partial<HttpAnswer>;

/** Answers by address, in turn; the last reply of an address stays. */
function service(replies: Record<string, Reply[]>) {
  const calls: { url: string; options: HttpOptions }[] = [];
  const http: HttpClient = async (url, options = {}) => {
    calls.push({ url, options });
    const path = Object.keys(replies).find((address) => url.endsWith(address)) ?? "";
    const left = replies[path] ?? [{ status: 404 }];
    const reply = left.length > 1 ? left.shift() : left[0];
    return { status: 200, data: "", headers: {}, ...reply };
  };
  const asked = (path: string) => calls.filter(({ url }) => url.endsWith(path)).length;
  return { session: createServiceSession(http, HOSTS), calls, asked };
}

test.each([
  ["a short text", " abc/1.x ", "abc/1.x"],
  ["39 characters", "x".repeat(39), "x".repeat(39)],
  ["40 characters", "x".repeat(40), null],
  ["a page", "<html></html>", null],
  ["a refusal in words", "Too Many Requests", null],
])("a crumb: %s", async (_name, data, crumb) => {
  const { session } = service({ "/getcrumb": [{ data }] });
  expect(await session.fetchCrumb()).toBe(crumb);
});

test("requests that start together share one crumb", async () => {
  const { session, asked, calls } = service({
    "/getcrumb": [{ data: "first" }],
    "/quotes": [{ data: { ok: true } }],
  });
  const query = { symbols: "A" };
  await Promise.all([1, 2, 3].map(() => session.fetchWithCrumb(QUOTES, query)));
  expect(asked("/getcrumb")).toBe(1);
  expect(calls.at(-1)?.options.query).toEqual({ symbols: "A", crumb: "first" });
});

test("a refused crumb is renewed once, by all who were refused together", async () => {
  const { session, asked } = service({
    "/getcrumb": [{ data: "old" }, { data: "new" }],
    "/quotes": [{ status: 401 }, { status: 401 }, { data: "answer" }],
  });
  const answers = [1, 2].map(() => session.fetchWithCrumb(QUOTES, {}));
  expect(await Promise.all(answers)).toEqual(["answer", "answer"]);
  expect(asked("/getcrumb")).toBe(2);
});

test("a second refusal gives nothing", async () => {
  const { session, asked } = service({
    "/getcrumb": [{ data: "crumb" }],
    "/quotes": [{ status: 401 }],
  });
  expect(await session.fetchWithCrumb(QUOTES, {})).toBeNull();
  expect(asked("/quotes")).toBe(2);
});

test("the consent form goes back with its hidden fields, and the crumb is asked again", async () => {
  const form = "https://consent.service.test/v2/collectConsent?sessionId=1";
  const { session, calls } = service({
    "/getcrumb": [{ status: 401, data: "" }, { data: "crumb" }],
    "/quote/AAPL": [{ status: 302, headers: { Location: "https://consent.service.test/gate" } }],
    "/gate": [{ status: 302, headers: { location: form } }],
    "collectConsent?sessionId=1": [
      {
        data:
          '<form><input type="hidden" name="csrf" value="a&#x2F;b&#61;c&amp;d">' +
          '<input name="other" type="hidden" value="not seen"></form>',
      },
      { status: 302, headers: { Location: "/copied" } },
    ],
    "/copied": [{ status: 302, headers: { Location: "https://www.service.test/welcome" } }],
    "/welcome": [{}],
  });
  expect(await session.fetchCrumb()).toBe("crumb");
  const posted = calls.find(({ options }) => options.method === "POST");
  expect(posted?.options.body).toBe("csrf=a%2Fb%3Dc%26d&agree=agree&agree=agree");
  expect(calls.map(({ url }) => new URL(url).pathname).slice(-3)).toEqual([
    "/copied",
    "/welcome",
    "/v1/test/getcrumb",
  ]);
});

test.each([
  ["another site", "https://service.test.evil.example/collectConsent"],
  ["a host that only ends alike", "https://evilservice.test/collectConsent"],
  ["an unsafe connection", "http://consent.service.test/collectConsent"],
  ["no address at all", "https://"],
])("the consent page can't send us to %s", async (_name, location) => {
  const { session, calls } = service({
    "/quote/AAPL": [{ status: 302, headers: { Location: "https://consent.service.test/gate" } }],
    "/gate": [{ status: 302, headers: { Location: location } }],
  });
  await session.acceptDataConsent();
  expect(calls.map(({ url }) => url)).toEqual([
    "https://www.service.test/quote/AAPL",
    "https://consent.service.test/gate",
  ]);
});

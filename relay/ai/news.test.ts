/*
 * Checks the news side of the relay without a network: which words a sector is searched by, how a
 * feed's XML becomes articles, and which of them are kept. The feeds are built as strings, and the
 * current time is passed in, so the results don't depend on the day.
 */
import { expect, it, vi } from "vitest";
import type { RelayRequest } from "../router";
import { readFeed, selectArticles } from "./news";
import { aiRoutes } from "./routes";

// The words "métal précieux" are added when the id is ambiguous and the language is French, which
// is also the default. The third row shows that the label "or" alone doesn't count.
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

it("a broken entity or link costs its own article only, and a hostile feed no time", () => {
  const item = (title: string, link: string) =>
    `<item><title>${title}</title><link>${link}</link><pubDate>Mon, 21 Dec 2026 10:00:00 GMT</pubDate></item>`;
  const feed =
    item("L&#x27;Or &amp;amp; AT&amp;T &#99999999;", "https://a.example") +
    item("B", "https://[") +
    item("C", "https://c.example");
  // "&amp;amp;" ends as "&", so a title is decoded twice. The number 99999999 lies beyond the last
  // Unicode code point and stays as written. B is dropped because its link can't be parsed.
  expect(readFeed(feed, "x").map(({ titre }) => titre)).toEqual(["L'Or & AT&T &#99999999;", "C"]);
  const before = process.cpuUsage();
  for (const opening of ["<item>", "<item><title><![CDATA[", "<item><title><"]) {
    readFeed(`${opening.repeat(200_000)}</title></item>`, "x");
  }
  // CPU time is measured, so waiting for a busy machine doesn't count. It comes in microseconds:
  // divided by 1000, the limit is ten seconds.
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
  // The later of the two A's stays, "Vieux" is 351 days old, and "Piège" has already been dropped
  // by readFeed for its scheme.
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

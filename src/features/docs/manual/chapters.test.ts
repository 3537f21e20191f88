/*
 * Checks how a chapter is found by id and language, which emoji are taken out, and how links are
 * sorted by their target. The chapter texts are compared with the files on disk.
 */
import { expect, test } from "vitest";
import { getChapter } from "./chapters";
import { readLink, stripEmoji } from "./markdown";

const FILES = import.meta.glob<string>(["/docs/user/*.md", "/docs/user/en/*.md"], {
  query: "?raw",
  import: "default",
  eager: true,
});
const textOf = (language: string, id: string) =>
  FILES[language === "fr" ? `/docs/user/${id}.md` : `/docs/user/en/${id}.md`];

test("a chapter comes in the reader's language, and an unknown one not at all", async () => {
  const id = "06-fiscalite-fr";
  expect(await getChapter(id, "en-GB")?.content()).toBe(textOf("en", id));
  expect(await getChapter(id, "fr")?.content()).toBe(textOf("fr", id));
  // The match is exact: an empty id, a file that isn't declared and another casing all find
  // nothing.
  for (const unknown of ["", "README", "_template", id.toUpperCase()]) {
    expect(getChapter(unknown, "fr")).toBeUndefined();
  }
});

// A joined sequence goes as a whole, skin tone included, with one space after it, so no gap is
// left. Arrows, flags and these check marks stay.
test.each([
  ["## ⚠️ Attention", "## Attention"],
  ["👨‍👩‍👧 Foyer, 👍🏽 oui", "Foyer, oui"],
  ["✓ 🇫🇷 → ✗", "✓ 🇫🇷 → ✗"],
])("the page shows %s without its pictures", (text, shown) => {
  expect(stripEmoji(text)).toBe(shown);
});

test.each([
  ["", { kind: "text" }],
  ["../06-fiscalite-fr.md#export-ifu-pdf", { kind: "chapter", id: "06-fiscalite-fr" }],
  ["HTTPS://example.org/a", { kind: "web", address: "HTTPS://example.org/a" }],
  ["javascript:alert(1)", { kind: "unavailable", href: "javascript:alert(1)" }],
  ["../roadmap.md#plan", { kind: "unavailable", href: "../roadmap.md#plan" }],
  ["#plan", { kind: "unavailable", href: "#plan" }],
])("a link to '%s' is told by its target", (href, link) => {
  expect(readLink(href)).toEqual(link);
});

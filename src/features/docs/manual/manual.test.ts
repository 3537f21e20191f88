/*
 * Checks the chapter files themselves, in both languages: that links and pictures have a target,
 * and that the two versions are built alike. It uses the same `readLink` and `pictureAddress` as
 * the page, so a target passes here by the page's own rules.
 */
import { expect, test } from "vitest";
import { CHAPTERS_META } from "./chapters";
import { readLink } from "./markdown";
import { pictureAddress } from "./pictures";

const FILES = import.meta.glob<string>(["/docs/user/*.md", "/docs/user/en/*.md"], {
  query: "?raw",
  import: "default",
  eager: true,
});
/**
 * Code blocks are cut out, because a `#` or a bracket in a sample is neither a heading nor a link.
 */
const textOf = (language: string, id: string) =>
  FILES[`/docs/user/${language === "fr" ? "" : "en/"}${id}.md`]?.replace(/```[\s\S]*?```/g, "");

/** As the reader of the file sees it on a code host, where links lead to headings. */
const anchorsOf = (text: string) =>
  [...text.matchAll(/^#+ (.+)$/gm)].map(([, heading = ""]) =>
    heading
      .toLowerCase()
      .replace(/[^\p{L}\p{N} _-]/gu, "")
      .replaceAll(" ", "-"),
  );

test.each(["fr", "en"])("every link and picture of the %s chapters leads somewhere", (language) => {
  const dead: string[] = [];
  for (const { id } of CHAPTERS_META) {
    const text = textOf(language, id) ?? "";
    for (const [, mark, target = ""] of text.matchAll(/(!?)\[[^\]]*\]\(([^)]+)\)/g)) {
      if (mark) {
        // A picture must come from the folder of the chapter's own language, and its file must
        // exist.
        const isOwn = target.includes(`img/${language}/`);
        if (!isOwn || !pictureAddress(target)) dead.push(`${id}: ${target}`);
        continue;
      }
      const link = readLink(target);
      const anchor = target.split("#")[1];
      const chapter = link.kind === "chapter" ? textOf(language, link.id) : undefined;
      // Web addresses pass without being visited. For "06-fiscalite-fr.md#pea" the chapter must
      // exist and have a heading that gives "pea"; without a `#` the chapter is enough.
      const isThere =
        link.kind === "web" ||
        (chapter !== undefined && (!anchor || anchorsOf(chapter).includes(anchor)));
      if (!isThere) dead.push(`${id}: ${target}`);
    }
  }
  expect(dead).toEqual([]);
});

test("every chapter is written in both languages, with the same sections", () => {
  const outline = (text = "") => [...text.matchAll(/^#+(?= )/gm)].map(([marks]) => marks);
  for (const { id } of CHAPTERS_META) {
    // Asked first, because two missing files would have equal, empty outlines and pass the
    // comparison below.
    expect.soft(outline(textOf("fr", id)), id).not.toEqual([]);
    expect.soft(outline(textOf("en", id)), id).toEqual(outline(textOf("fr", id)));
  }
});

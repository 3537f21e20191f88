import { expect, test } from "vitest";
import { CHAPTERS_META, getChapter } from "./chapters";
import { readLink } from "./markdown";
import { pictureAddress } from "./pictures";

const IDS = CHAPTERS_META.map(({ id }) => id);
const CODE = /```[\s\S]*?```/g;

/** The sections by their level, and where the links and pictures lead. */
async function shapeOf(id: string, language: string) {
  const text = ((await getChapter(id, language)?.content()) ?? "").replace(CODE, "");
  const targets = Array.from(text.matchAll(/\]\(([^)]+)\)/g), ([, target = ""]) => target);
  const pictures = targets.filter((target) => target.includes("img/"));
  const links = targets.filter((target) => !pictures.includes(target)).map(readLink);
  return { levels: text.match(/^#+(?= )/gm), pictures, links };
}

test.each(IDS)("%s has the same sections in both languages, and dead ends in none", async (id) => {
  const [french, english] = await Promise.all([shapeOf(id, "fr"), shapeOf(id, "en")]);
  expect(english.levels).toEqual(french.levels);
  for (const { links, pictures } of [french, english]) {
    const lost = links.filter(
      (link) => link.kind === "unavailable" || (link.kind === "chapter" && !IDS.includes(link.id)),
    );
    expect(lost).toEqual([]);
    expect(pictures.filter((picture) => !pictureAddress(picture))).toEqual([]);
  }
});

/** Pictures of the chapters' files, for readers of the source. The page has icons of its own. */
const EMOJI =
  /\p{Extended_Pictographic}(?:\uFE0F|\p{Emoji_Modifier}|\u200D\p{Extended_Pictographic})*[ \t]?/gu;

export function stripEmoji(text: string): string {
  return text.replace(EMOJI, "");
}

type ChapterLink =
  | { kind: "text" }
  | { kind: "chapter"; id: string }
  | { kind: "web"; address: string }
  | { kind: "unavailable"; href: string };

export function readLink(href: string | undefined): ChapterLink {
  if (!href) return { kind: "text" };
  const chapterId = href.match(/(\d{2}-[a-z\d-]+)\.md/i)?.[1];
  if (chapterId) return { kind: "chapter", id: chapterId };
  if (/^https?:\/\//i.test(href)) return { kind: "web", address: href };
  return { kind: "unavailable", href };
}

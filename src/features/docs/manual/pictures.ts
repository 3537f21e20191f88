const PICTURES = import.meta.glob<string>("/docs/user/img/*/*.webp", {
  query: "?url",
  import: "default",
  eager: true,
});

/** Nothing for a picture that wasn't taken yet. */
export function pictureAddress(pathInChapter: unknown): string | undefined {
  const name = String(pathInChapter).match(/img\/(?:fr|en)\/[^/]+$/)?.[0];
  return name && PICTURES[`/docs/user/${name}`];
}

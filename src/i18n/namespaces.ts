/** The texts of the files "./accountDetail.json", "./nav.json" …, each under its file's name. */
export function byNamespace(files: Record<string, object>): Record<string, object> {
  return Object.fromEntries(
    Object.entries(files).map(([path, texts]) => [path.slice("./".length, -".json".length), texts]),
  );
}

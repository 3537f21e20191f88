/**
 * The texts of the files "./accountDetail.json", "./nav.json" …, each under its file's name. They
 * come as texts: a browser reads so much JSON sooner than the same as a script.
 */
export function byNamespace(files: Record<string, string>): Record<string, object> {
  return Object.fromEntries(
    Object.entries(files).map(([path, json]) => [
      path.slice("./".length, -".json".length),
      JSON.parse(json),
    ]),
  );
}

/**
 * Keeps the last result of a function as long as its arguments stay the very same, or the parts of
 * a record with `shallow`. Every mounted screen reads the same lists; computed once, they are shared.
 */
export function keepLatest<Args extends readonly unknown[], Result>(
  compute: (...args: Args) => Result,
  isSame: <Arg>(arg: Arg, known: Arg) => boolean = Object.is,
): (...args: Args) => Result {
  let latest: { args: Args; result: Result } | undefined;
  return (...args) => {
    const known = latest;
    if (known && args.every((arg, index) => isSame(arg, known.args[index]))) {
      return known.result;
    }
    const result = compute(...args);
    latest = { args, result };
    return result;
  };
}

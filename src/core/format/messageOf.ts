/** What a failure says of itself. Whatever isn't an error is written out, or gives way to `otherwise`. */
export function messageOf(error: unknown, otherwise = String(error)): string {
  return error instanceof Error ? error.message : otherwise;
}

/** Names a security of an account by its ticker exactly as written. */
export function securityKey(accountId: string, ticker: string): string {
  return `${accountId}::${ticker}`;
}

import type { Account } from "../core/accounts/records";

/** A securities account of which nothing is said, but for what a case is about. */
export const account = (id: string, fields: Partial<Account> = {}): Account => ({
  id,
  type: "cto",
  label: id,
  currency: "EUR",
  liquidites: 0,
  apportsNets: 0,
  createdAt: "2020-01-01T00:00:00.000Z",
  ...fields,
});

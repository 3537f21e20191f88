import {
  createLiability,
  type LiabilityPatch,
  type NewLiability,
} from "../../core/wealth/liabilitiesStore";
import { withPatch } from "../../core/wealth/recordLists";
import { withLoanPayments, withoutLoan } from "./generated";
import { changeLedger } from "./reconciliationStore";

/** Its payments leave the account from a month on. */
export async function addLoan(fields: NewLiability, firstMonth: string): Promise<void> {
  const loan = createLiability(fields);
  await changeLedger((ledger) => {
    const liabilities = [loan, ...ledger.liabilities];
    return withLoanPayments({ ...ledger, liabilities }, loan, undefined, firstMonth);
  });
}

/** What was paid before that month stays as it was. A field set to undefined is removed. */
export async function changeLoan(
  id: string,
  patch: LiabilityPatch,
  firstMonth: string,
): Promise<void> {
  await changeLedger((ledger) => {
    const liabilities = withPatch(ledger.liabilities, id, patch);
    const [before, after] = [ledger.liabilities, liabilities].map((loans) =>
      loans.find((loan) => loan.id === id),
    );
    return after ? withLoanPayments({ ...ledger, liabilities }, after, before, firstMonth) : ledger;
  });
}

/** Takes its payments out of all months but the locked ones, or of those from a month on. */
export async function deleteLoan(id: string, firstMonth?: string): Promise<void> {
  await changeLedger((ledger) => withoutLoan(ledger, id, firstMonth));
}

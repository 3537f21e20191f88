import { createStore } from "zustand/vanilla";
import type { AccountType, Envelope } from "../../core/accounts/records";
import { positionAccountId } from "../../core/accounts/rules";
import type { ValuedPosition } from "../../core/valuation/valuation";
import type { Liability, WealthItem } from "../../core/wealth/records";

/*
 * "Please show this": any feature may ask, and the feature that owns the dialog draws it.
 * Its host reads `shown` and is mounted once, in `shell/layout/FeatureDialogs`.
 */

function createRequest<Subject>() {
  const store = createStore<{ shown: Subject | null }>()(() => ({ shown: null }));
  return {
    store,
    open: (shown: Subject) => store.setState({ shown }),
    close: () => store.setState({ shown: null }),
  };
}

/** Names a held line: by its own id, else by its security and its account. */
export interface PositionKey {
  id?: string | undefined;
  ticker: string;
  compteId?: string | undefined;
  /** Where a line older than the accounts lies. */
  compte?: Envelope | undefined;
}

const positionDetail = createRequest<PositionKey>();
export const positionDetailStore = positionDetail.store;
export const closePositionDetail = positionDetail.close;

export function openPositionDetail({ id, ticker, compteId, compte }: PositionKey): void {
  const accountId = compte ? positionAccountId({ compteId, compte }) : compteId;
  positionDetail.open({ id, ticker, compteId: accountId });
}

interface ResearchRequest {
  instrument: ValuedPosition;
  /** To read only: neither a purchase nor a favourite starts from there. */
  isReadOnly: boolean;
}

const instrumentResearch = createRequest<ResearchRequest>();
export const instrumentResearchStore = instrumentResearch.store;
export const closeInstrumentResearch = instrumentResearch.close;

/** The same detail of an instrument that isn't held: `valuation/researchPositions` makes its record. */
export function openInstrumentResearch(
  instrument: ValuedPosition,
  { isReadOnly = false } = {},
): void {
  instrumentResearch.open({ instrument, isReadOnly });
}

const addToPortfolio = createRequest<ValuedPosition>();
export const addToPortfolioStore = addToPortfolio.store;
export const closeAddToPortfolio = addToPortfolio.close;

/** Asks how much of a researched instrument was bought, and for which account. */
export const openAddToPortfolio = addToPortfolio.open;

const taxSummary = createRequest<{ accountId: string }>();
export const taxSummaryStore = taxSummary.store;
export const closeTaxSummary = taxSummary.close;

/** The yearly tax summary, first that of one account. */
export function openTaxSummary(accountId: string): void {
  taxSummary.open({ accountId });
}

const wealthItem = createRequest<WealthItem>();
export const wealthItemStore = wealthItem.store;
export const closeWealthItem = wealthItem.close;

/** Everything about a thing outside the portfolio that can be changed. */
export const openWealthItem = wealthItem.open;

interface LoanRequest {
  /** Without it the dialog creates a loan. */
  existing?: Liability | undefined;
  debitedFromAccountId: string;
  /** The first one whose payment changes. */
  month: string;
}

const loan = createRequest<LoanRequest>();
export const loanStore = loan.store;
export const closeLoan = loan.close;
export const openLoan = loan.open;

interface BrokerImportRequest {
  /** Proposed as the account that receives the file. */
  accountId?: string | undefined;
  /** A file that came from outside of the application. */
  file?: File | undefined;
  /** Leads to the imported entries instead of telling their number. */
  thenShowJournal?: boolean | undefined;
}

const brokerImport = createRequest<BrokerImportRequest>();
export const brokerImportStore = brokerImport.store;
export const closeBrokerImport = brokerImport.close;

/** The import of a broker's file. */
export function openBrokerImport(request: BrokerImportRequest = {}): void {
  brokerImport.open(request);
}

interface NewAccountRequest {
  /** Its kind, where that is known: the user may choose another one. */
  type?: AccountType | undefined;
  onCreated: (accountId: string) => void;
}

const newAccount = createRequest<NewAccountRequest>();
export const newAccountStore = newAccount.store;
export const closeNewAccount = newAccount.close;

/** Opens an account over the dialog that needs it, and names it to the one who asked. */
export const openNewAccount = newAccount.open;

const screenshotImport = createRequest<true>();
export const screenshotImportStore = screenshotImport.store;
export const closeScreenshotImport = screenshotImport.close;

/** Reads positions off the screenshots of any broker. */
export function openScreenshotImport(): void {
  screenshotImport.open(true);
}

import type { JournalEntry, TransactionType } from "../../core/journal/records";

/** A cell as its file gives it: always text in a CSV file. The readers write dates as ISO texts. */
export type Cell = string | number | boolean | null | undefined;

export interface ImportSheet {
  /** "csv", the worksheet's name, or "page-1" and so on. */
  name: string;
  columns: string[];
  /** The rows below the header, each from column name to cell. A map: a file names the columns. */
  rows: ReadonlyMap<string, Cell>[];
  /** CSV only: every record of the file, header and preamble included. */
  matrix?: string[][];
  /** PDF only: the text lines of the page. */
  lines?: string[];
}

export interface ImportedFile {
  sheets: ImportSheet[];
  fileFormat: "csv" | "xlsx" | "pdf";
  /** The names of the other tables in the archive that this one came from. */
  besideIt?: string[];
}

/** What a row tells that can't be booked. */
export interface AboutRow {
  date: string;
  ticker?: string;
  isin?: string;
  instrumentName?: string;
  /** Of the security's price, where the row tells it. */
  deviseInstrument?: string;
  /** How many came, where no money moved. */
  sharesAlone?: number;
  /**
   * The broker's own reference, or the row's content: what the entry's `key` or `hashedContent` will be
   * once somebody can read the row. It then is no question any more.
   */
  key: string;
}

export interface ImportMessage {
  /** 0-based index of the data row; 0 also stands for the whole file. */
  row: number;
  reason: string;
  brokerReference?: string | undefined;
  /** Nothing of the row is imported. */
  isLeftOut?: boolean;
  /** It tells an operation, as a cancelled order doesn't: without it the file isn't whole. */
  isMissed?: boolean;
  /**
   * Of a missed operation: the user is asked about it wherever its figure is used. Of a row that tells none:
   * he may have been asked before, and has said so since.
   */
  about?: AboutRow;
}

export interface ImportSummary {
  totalRows: number;
  parsed: number;
  skipped: number;
  types: Partial<Record<TransactionType, number>>;
  dateRange: { from: string | null; to: string | null };
  /** Source accounts that the file names. */
  accountIdCandidates: string[];
}

/** One holding of a file that lists positions and no history. */
export interface SnapshotPosition {
  ticker: string;
  nom: string;
  quantite: number;
  /** Unit cost in `devise`. */
  prixRevient: number;
  devise: string;
  /** The file names the symbol's market. */
  isListed?: boolean;
  bourse?: string;
  type?: "ACTION" | "ETF" | "SCPI" | "OBLIGATION";
  secteur?: string;
  isin?: string;
  valorisationManuelle?: boolean;
  coursManuel?: number;
  coursManuelDate?: string;
}

/** A spin-off receipt whose new security the user may name. */
export interface ScissionRecord {
  transactionId: string;
  tickerParent: string;
  nomParent?: string;
  quantite: number;
  date: string;
  referenceOst?: string;
}

/** What the import must know of an entry before it is written, and the journal never keeps. */
export interface ReadingNotes {
  /** The currency that the amounts in EUR are still in. */
  amountsIn?: string;
  /** The file's own rate of that currency: EUR for one unit, or units for one EUR. */
  givenRate?: number;
  /** EUR for one unit, where the file tells the amount in both currencies. */
  eurRate?: number;
  /** The broker gives each row a reference of its own: it is known by that, whatever else it says. */
  isReferenceItsOwn?: boolean;
  /** What the row's id was hashed of, beside the account. */
  hashedContent?: string;
  /** All that the row says, where its id is made of its line: the next file has it elsewhere. */
  rowContent?: string;
}

export type ImportedTransaction = JournalEntry & ReadingNotes & { source: "broker_import" };

/** Role of a column ("date", "amount" …) to the column's name in the file. */
export type ColumnMapping = Record<string, string>;

/** What the user says that the words of a file mean, by the words in their plain form. */
export type WordMeanings = Readonly<Record<string, string>>;

/** One that nobody but the user understands. It stands for all of its rows. */
export interface UnknownWord {
  /** As the file writes it, and in its plain form. */
  text: string;
  key: string;
  rowCount: number;
}

export interface ImportMeta {
  columnMapping?: ColumnMapping;
  /** Of operations: the user says what they mean. */
  unknownWords?: readonly UnknownWord[];
  /** They weren't executed, or nobody understands their state. */
  ordersLeftOut?: number;
  format?: "standard" | "detailed";
  scissionsAReaffecter?: ScissionRecord[];
  csvKind?: string;
  layout?: "transactions";
  accountCurrency?: string;
  nonEurCurrencies?: string[];
  bank?: string;
}

export interface ParseResult {
  kind: "transactions" | "positions_snapshot";
  transactions: ImportedTransaction[];
  /** The row of each transaction, in their order. */
  entryRows: number[];
  positions?: SnapshotPosition[];
  warnings: ImportMessage[];
  errors: ImportMessage[];
  summary: ImportSummary;
  brokerId: string;
  brokerDisplayName: string;
  meta?: ImportMeta;
}

export interface ParseOptions {
  columnMapping?: ColumnMapping | undefined;
  meanings?: WordMeanings | undefined;
}

export interface BrokerImporter {
  /** The first part of every transaction id that the importer writes. */
  id: string;
  displayName: string;
  /** A catalogue key whose text replaces `displayName` on the screen. */
  displayNameKey?: string;
  /** Reads the tables of any broker: the user may name their columns, and whose they are stays unknown. */
  isForAnyBroker?: true;
  /** Knows these files only to refuse them. */
  hasNoSecurities?: true;
  /** Of several rows of one day the last one stands first, too. */
  isNewestFirst?: true;
  /** The sheets of a workbook that it reads, where that isn't the first alone. */
  sheetsRead?: (file: ImportedFile) => readonly (ImportSheet | undefined)[];
  /** What was paid into the account stands in the file of another one. */
  tellsNoPayments?: true;
  /** The files give a security's name alone, neither symbol nor ISIN. */
  hasOnlyNames?: true;
  /** Of several accounts in one file, the columns that tell whose a row is: the first that is filled. */
  accountColumns?: readonly string[];
  /** What the broker calls such an account: "Linxea PER", for instance. */
  accountNameColumns?: readonly string[];
  /** What these columns call the customer's securities account, where that is no name to show. */
  mainAccountId?: string;
  /** Reads only the file, and never raises. */
  detect: (file: ImportedFile) => boolean;
  /** The same file and account always give the same result: nothing else is read. */
  parse: (file: ImportedFile, accountId: string, options?: ParseOptions) => ParseResult;
}

/*
 * Turns what is known of an opened file into a first guess of the accounts that it goes to. Each
 * part gets its evidence, kept under its `sourceId`: what the accounts have of it, their broker,
 * their owner and the PEA eligibility of its securities. A file with several sources hands that to
 * `initialDistribution`, any other to `proposedAccount`. Nothing is stored here.
 */
import { ALL_TITULAIRES, type Titulaire } from "../../../core/accounts/records";
import { accountOwnerId, findAccount } from "../../../core/accounts/rules";
import { summarizePeaEligibility } from "../../../core/journal/peaSummary";
import type { Facts } from "../../../core/portfolio/facts";
import { type Distribution, initialDistribution } from "./distribution";
import type { FilePart } from "./fileParts";
import type { KnownOfFile } from "./knownOfFile";
import type { OpenedFile } from "./openFile";
import { type Evidence, proposedAccount } from "./proposedAccount";
import { brokerOfAccount } from "./targetAccount";

interface Household {
  titulaires: readonly Titulaire[];
  /** The holder whose accounts are shown, or all of them. */
  holderId: string;
  /** The account at which the import was begun: it tells of one person. */
  begunAt: string | undefined;
}

/**
 * At most one of the two is filled: several sources leave `target` empty, and one source leaves
 * the map empty.
 */
interface Proposed {
  /** Where a file of one account goes; "" where the user is to choose. */
  target: string;
  /** Of a file that covers several accounts at the broker. */
  distribution: Distribution;
}

export function proposedFor(
  opened:
    | (Pick<OpenedFile, "importer" | "parts"> & {
        overview: Pick<OpenedFile["overview"], "sources">;
      })
    | null,
  known: ReadonlyMap<string | undefined, ReadonlyMap<string, KnownOfFile>>,
  { accounts, transactions }: Facts,
  { titulaires, holderId, begunAt }: Household,
): Proposed {
  if (!opened) return { target: "", distribution: new Map() };
  const {
    importer,
    parts,
    overview: { sources },
  } = opened;
  const begun = findAccount(accounts, begunAt);
  // The account where the import was begun outweighs the holder on display.
  const ownerId = begun ? accountOwnerId(begun, titulaires) : holderId;
  const evidenceOf = ({ sourceId, result }: FilePart): Evidence => ({
    // Without an entry the weight is 0, which `proposedAccount` takes neither for rows known nor
    // for rows lacking.
    weightIn: ({ id }) => known.get(sourceId)?.get(id)?.weight ?? 0,
    // `values()` is called anew for each account, as an iterator can be walked through only once.
    brokerOf: (account) => brokerOfAccount(account, importer, transactions.values()),
    isOfHolder: (account) =>
      ownerId === ALL_TITULAIRES || accountOwnerId(account, titulaires) === ownerId,
    eligibility: summarizePeaEligibility(result.transactions),
  });
  const evidence = new Map(parts.map((part) => [part.sourceId, evidenceOf(part)]));
  if (sources.length > 1) {
    const distribution = initialDistribution(sources, accounts, (id) => evidence.get(id));
    return { target: "", distribution };
  }
  // An archived account is left out, unless the import was begun there.
  const open = accounts.filter((account) => !account.archivedAt || account === begun);
  const target = proposedAccount(open, sources[0], { ...evidence.get(undefined), begunAt });
  return { target: target?.id ?? "", distribution: new Map() };
}

import type {
  InvestorFiling,
  InvestorPerformance,
  InvestorsAnswer,
} from "../../../core/market/investorRecords";
import { relay } from "../../../platform/relayClient";
import { createKeptAnswers, useKeptAnswer } from "../../../ui/useKeptAnswer";

const HOUR_MS = 3_600_000;

async function fetchInvestors(): Promise<InvestorsAnswer> {
  const answer = await relay.get<Partial<InvestorsAnswer> | null>("/investors");
  return {
    investisseurs: answer?.investisseurs ?? [],
    benchmarks: answer?.benchmarks ?? [],
    benchmarkDefaut: answer?.benchmarkDefaut ?? "",
  };
}

/** Without a period the relay answers the latest filing. */
function fetchInvestorFiling(id: string, periode?: string): Promise<InvestorFiling> {
  return relay.get(`/investors/${encodeURIComponent(id)}`, { query: { periode } });
}

function fetchInvestorPerformance(id: string, benchmark: string): Promise<InvestorPerformance> {
  return relay.get(`/investors/${encodeURIComponent(id)}/performance`, { query: { benchmark } });
}

const lists = createKeptAnswers<InvestorsAnswer>({ keptMs: 24 * HOUR_MS });
const filings = createKeptAnswers<InvestorFiling>({
  keptMs: 6 * HOUR_MS,
  isFinal: ({ codesIncomplets, registreVuLe }) => !codesIncomplets && !registreVuLe,
});
const performances = createKeptAnswers<InvestorPerformance>({
  keptMs: 6 * HOUR_MS,
  isFinal: ({ raison }) => raison !== "resolution_incomplete",
});

const NO_INVESTORS: InvestorsAnswer = { investisseurs: [], benchmarks: [], benchmarkDefaut: "" };

export function useInvestors(enabled = true) {
  const { data, loading, error } = useKeptAnswer(lists, enabled ? "list" : null, fetchInvestors);
  return { ...(data ?? NO_INVESTORS), loading, error };
}

export function useInvestorFiling(id: string, periode?: string, enabled = true) {
  const key = enabled && id ? `${id}|${periode ?? "derniere"}` : null;
  const { data, loading, error } = useKeptAnswer(filings, key, () =>
    fetchInvestorFiling(id, periode),
  );
  return { depot: data, loading, error };
}

export function useInvestorPerformance(id: string, benchmark: string, enabled = true) {
  const key = enabled && id && benchmark ? `${id}|${benchmark}` : null;
  const { data, loading, error } = useKeptAnswer(performances, key, () =>
    fetchInvestorPerformance(id, benchmark),
  );
  return { perf: data, loading, error };
}

import type { ValuedPosition } from "../../../core/valuation/valuation";
import type { Concerns } from "../concerns";
import { DeepAnalysisSection } from "./DeepAnalysisSection";
import { useInstrumentNews } from "./news";
import { SectorAnalysisSection } from "./SectorAnalysisSection";

interface AnalysisSectionsProps {
  line: ValuedPosition;
  concerns: Concerns;
}

/** What the AI says of the instrument and of its sector; both are measured by the same news. */
export function AnalysisSections({ line, concerns }: AnalysisSectionsProps) {
  const news = useInstrumentNews(line.ticker, line.nom);
  return (
    <>
      <DeepAnalysisSection line={line} news={news} isFund={concerns.fundProfile} />
      {concerns.sectorAnalysis && <SectorAnalysisSection line={line} news={news} />}
    </>
  );
}

import { useMemo } from "react";
import { positionAccountId } from "../../core/accounts/rules";
import type { Position } from "../../core/portfolio/records";
import { useEnrichedPositions } from "../../core/valuation/hooks";
import type { VersementForm } from "./contribution";
import { recordVersements } from "./recordVersements";

/** Records a contribution to a line. Gives the text of a refusal, when nothing was written. */
type ApplyVersement = (line: Position, form: VersementForm) => Promise<string | undefined>;

const applyVersement: ApplyVersement = async (line, form) => {
  const recorded = await recordVersements([{ line, form }]);
  return recorded.ok ? undefined : recorded.error;
};

export function useApplyVersement(): ApplyVersement {
  return applyVersement;
}

/** A line that contributions can go to. */
export interface AccountSupport {
  ticker: string;
  nom: string;
}

export function useAccountSupports(accountId: string): AccountSupport[] {
  const positions = useEnrichedPositions();
  return useMemo(
    () =>
      positions
        .filter((line) => positionAccountId(line) === accountId && line.type !== "METAL")
        .map(({ ticker, libelle, nom }) => ({ ticker, nom: libelle || nom })),
    [positions, accountId],
  );
}

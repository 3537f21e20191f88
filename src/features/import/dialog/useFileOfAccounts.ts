/*
 * Compares the parts of an opened file with what the accounts hold, and proposes accounts for it
 * from the result. The proposal follows each change of its inputs until an account disappears
 * while the same file is open; from then on the last one is kept.
 */
import { useMemo, useState } from "react";
import { useStore } from "zustand";
import { findAccount } from "../../../core/accounts/rules";
import { useFacts } from "../../../core/portfolio/journal";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import type { MarketSymbols } from "../../../core/reference/securities";
import { useEnrichedPositions } from "../../../core/valuation/hooks";
import type { FilePart } from "./fileParts";
import { knownOfPart } from "./knownOfFile";
import type { OpenedFile } from "./openFile";
import { proposedFor } from "./proposedFor";

/**
 * One shared list, since a fresh default on each render would renew `known` and `proposed`, and so
 * set `last` again without end.
 */
const NO_PARTS: readonly FilePart[] = [];

/** What the accounts have of an opened file already, and so which of them it is proposed for. */
export function useFileOfAccounts(
  opened: OpenedFile | null,
  parts: readonly FilePart[] = NO_PARTS,
  symbols: MarketSymbols,
  begunAt: string | undefined,
) {
  const facts = useFacts();
  const held = useEnrichedPositions();
  const titulaires = useStore(portfolioStore, (state) => state.titulaires);
  const holderId = useStore(portfolioStore, (state) => state.activeTitulaireId);

  const known = useMemo(() => {
    // Symbols already noted in the portfolio win over those found for the file.
    const named = { ...facts, marketSymbols: { ...symbols, ...facts.marketSymbols } };
    return new Map(parts.map((part) => [part.sourceId, knownOfPart(part, named, held)]));
  }, [parts, facts, symbols, held]);
  const proposed = useMemo(
    () =>
      proposedFor(opened && { ...opened, parts }, known, facts, { titulaires, holderId, begunAt }),
    [opened, parts, known, facts, titulaires, holderId, begunAt],
  );

  const file = opened?.overview;
  const { accounts } = facts;
  const [last, setLast] = useState({ file, accounts, proposed });
  // An account that another window has deleted isn't replaced by the next best: the user chooses.
  const hasGone =
    last.file === file && last.accounts.some(({ id }) => findAccount(accounts, id) === undefined);
  // Set during render, and only for a new proposal, so it settles. Once an account has gone,
  // `last` stays as it was, which keeps `hasGone` true until another overview comes.
  if (!hasGone && last.proposed !== proposed) setLast({ file, accounts, proposed });
  return { known, proposed: hasGone ? last.proposed : proposed };
}

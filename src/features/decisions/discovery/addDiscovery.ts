import { ALL_TITULAIRES } from "../../../core/accounts/records";
import { positionAccountId } from "../../../core/accounts/rules";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import type { Position } from "../../../core/portfolio/records";
import { analysisStore } from "../../ai/analysis/analysisStore";
import { findPepite } from "../../ai/analysis/favorites";
import { addBoughtLine, paymentChosen } from "../../positions/enterPurchase";
import type { Destination } from "./addDiscoveryForm";

/** A line in an account that doesn't exist would be found nowhere. */
async function openAccount({ types: [type] }: Destination): Promise<string> {
  const { activeTitulaireId, addAccount } = portfolioStore.getState();
  const ownerId = activeTitulaireId === ALL_TITULAIRES ? undefined : activeTitulaireId;
  const opened = await addAccount({ type, ownerId });
  if (!opened.ok) throw new Error(opened.error);
  return opened.id;
}

/** Puts what was bought into the account, or into a new one where there is none of that kind. */
export async function addDiscovery(
  bought: Omit<Position, "compteId">,
  destination: Destination,
  accountId: string | undefined,
  isPaidIn: boolean | undefined,
): Promise<Position> {
  const position = { ...bought, compteId: accountId ?? (await openAccount(destination)) };
  await addBoughtLine(
    position,
    portfolioStore.getState().addPosition,
    paymentChosen(positionAccountId(position), isPaidIn),
  );
  const { pepites, marquerPepiteAjoutee } = analysisStore.getState();
  const favorite = findPepite(pepites, position);
  // The share is in the portfolio: a mark that can't be kept is no reason to add it again.
  if (favorite) marquerPepiteAjoutee(favorite.ticker).catch(console.warn);
  return position;
}

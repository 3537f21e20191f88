/*
 * Chooses the tax card by account type: "per" gets PerCard, any other type AssuranceVieCard, which
 * also needs valeurEUR.
 */
import { AssuranceVieCard, type AssuranceVieCardProps } from "./AssuranceVieCard";
import { PerCard } from "./PerCard";

export function AvPerCard({ account, valeurEUR }: AssuranceVieCardProps) {
  return account.type === "per" ? (
    <PerCard account={account} />
  ) : (
    <AssuranceVieCard account={account} valeurEUR={valeurEUR} />
  );
}

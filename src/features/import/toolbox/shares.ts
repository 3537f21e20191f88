import type { DraftEntry } from "./collector";

/** Banks' words for shares from another broker. */
export const ARRIVAL_WORDS = [
  "depot de titres",
  "transfert titres entrant",
  "transfert de titres entrant",
  "transfert de portefeuille entrant",
];

interface MovedShares {
  date: string;
  valueDate?: string;
  ticker: string;
  isin?: string;
  instrumentName?: string;
  quantity: number;
}

interface SharesAlone extends MovedShares {
  isCostUnknown?: boolean;
}

/** From another broker, who alone knows what they have cost. */
export const sharesReceived = (shares: MovedShares, deviseInstrument = "EUR"): DraftEntry => ({
  type: "BUY",
  ...shares,
  priceLocal: 0,
  deviseInstrument,
  fxRate: 1,
  amountEur: 0,
  isReceived: true,
  isCostUnknown: true,
});

/** To another broker. */
export const sharesSent = (shares: MovedShares): DraftEntry => ({
  ...sharesAlone({ ...shares, quantity: -Math.abs(shares.quantity) }),
  isSent: true,
});

/** They came without money, or went where there are less than none. */
export const sharesAlone = (shares: SharesAlone) =>
  ({ type: "CORRECTION", ...shares, amountEur: 0, reason: "other" }) as const satisfies DraftEntry;

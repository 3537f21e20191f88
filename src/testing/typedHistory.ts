/*
 * Plays a random sequence of events and records each twice: as the steps in which a form is filled
 * in, and as plain arithmetic on cash, capital paid in, holdings and declared income. Every round
 * draws a date, an account, a security and amounts, then picks one action that closes over them.
 * The actions share the running date and the map of holdings, and some move the date on for a
 * second form. Actions that need shares are offered only while the account holds some of the
 * chosen security.
 */
import { addDays } from "../core/format/calendar";
import { roundCents } from "../core/format/numbers";
import { eurPerUsdOn, type Typed } from "./dialogForms";
import { pick, type Random, shuffled } from "./random";

/*
 * What somebody enters by hand in three accounts, in whichever form tells it, and a plain ledger that says
 * what the accounts then hold and what he declares.
 */

export const ACCOUNTS = ["cto", "other", "third"] as const;
type AccountId = (typeof ACCOUNTS)[number];

const TOTAL = { ticker: "TTE.PA", isin: "FR0000120271", deviseInstrument: "EUR" };
const APPLE = {
  ticker: "AAPL",
  isin: "US0378331005",
  listedTicker: "AAPL",
  deviseInstrument: "USD",
};
const SECURITIES = [TOTAL, APPLE];
/**
 * Never among the securities that a round picks, so what is merged into it stays until the end.
 */
const SUCCESSOR = "NEW.PA";

/**
 * The cost is that of the whole holding, fees included, not of one share.
 */
interface Held {
  quantity: number;
  costEur: number;
}

interface Declared {
  gainEur: number;
  grossEur: number;
  /** Of what bore French levies. */
  leviedEur: number;
  /**
   * What was withheld in France beyond the levies.
   */
  advanceEur: number;
  /**
   * Tax withheld abroad.
   */
  creditEur: number;
}

interface TypedHistory {
  /** Each form as it was filled in, field after field. */
  forms: Typed[][];
  cashEur: Record<AccountId, number>;
  paidInEur: Record<AccountId, number>;
  shares: Map<string, Held>;
  declared: Declared;
}

const text = (amount: number) => String(roundCents(amount)).replace(".", ",");

export function makeTypedHistory(random: Random): TypedHistory {
  const forms: Typed[][] = [];
  const cashEur = { cto: 0, other: 0, third: 0 };
  const paidInEur = { cto: 0, other: 0, third: 0 };
  const shares = new Map<string, Held>();
  const declared = { gainEur: 0, grossEur: 0, leviedEur: 0, advanceEur: 0, creditEur: 0 };
  // Hands out the object that the map itself keeps, so changing it changes the ledger. Merely
  // asking creates an entry, which is why holdings of 0 can be among the shares.
  const held = (account: AccountId, ticker: string): Held => {
    const known = shares.get(`${account} ${ticker}`) ?? { quantity: 0, costEur: 0 };
    shares.set(`${account} ${ticker}`, known);
    return known;
  };
  // Takes shares out at their average cost: 4 of 10 shares that cost 500 take 200 with them and
  // leave 6 that cost 300. The cost must be worked out before the quantity changes, and the
  // holding must not be empty, since its quantity divides.
  const take = (from: Held, quantity: number) => {
    const costEur = (from.costEur * quantity) / from.quantity;
    from.quantity -= quantity;
    from.costEur -= costEur;
    return costEur;
  };
  /** Some statements have a minus where money leaves. */
  const leaving = (amountEur: number) => (random(2) === 0 ? "-" : "") + text(amountEur);

  let date = "2025-01-02";
  for (let step = 0; step < 24; step += 1) {
    date = addDays(date, 3 + random(20));
    const accountId = pick(random, ACCOUNTS);
    const other = pick(
      random,
      ACCOUNTS.filter((id) => id !== accountId),
    );
    const security = pick(random, SECURITIES);
    const { ticker } = security;
    const own = held(accountId, ticker);
    const base = { date, accountId };
    // Fixed for the round, even if an action then moves the date on.
    const rate = security === APPLE ? eurPerUsdOn(date) : 1;
    /** The day may be corrected at the end. */
    const enter = (type: Typed["type"] & string, ...typed: Typed[]) => {
      // The form may start with an earlier day, but the last step types the right one. The date is
      // read when this is called, so an action that moves it on must call this first.
      const first = random(3) === 0 ? addDays(date, -1 - random(9)) : date;
      forms.push([{ ...base, type, date: first }, security, ...typed, { date }]);
    };
    const quantity = 2 * (1 + random(9));
    const price = 20 + random(8000) / 100;
    const feeEur = random(3);

    const buy = () => {
      // The fee is part of the cost: 10 shares at 25.50 EUR with a fee of 2 cost 257.
      const paidEur = roundCents(quantity * price * rate + feeEur);
      const fee = feeEur ? [{ feeEur: leaving(feeEur) }] : [];
      enter("BUY", { quantity: text(quantity) }, { priceLocal: text(price) }, ...fee);
      cashEur[accountId] -= paidEur;
      own.quantity += quantity;
      own.costEur += paidEur;
    };
    // Never more than the account holds. It is 0 when nothing is held, but then no action that
    // uses it is offered.
    const sold = Math.min(quantity, own.quantity);
    const sell = () => {
      // Here the fee lowers the proceeds: 4 shares at 30 EUR with a fee of 1 bring 119, and if
      // they had cost 100, the gain is 19.
      const receivedEur = roundCents(sold * price * rate - feeEur);
      const fee = feeEur ? [{ feeEur: leaving(feeEur) }] : [];
      enter("SELL", { quantity: leaving(sold) }, { priceLocal: text(price) }, ...fee);
      cashEur[accountId] += receivedEur;
      declared.gainEur += receivedEur - take(own, sold);
    };
    /** The order and its cancellation leave no trace. */
    const cancel = () => {
      const isSale = own.quantity > 0 && random(2) === 0;
      const count = isSale ? sold : quantity;
      const amountEur = roundCents(count * price * rate);
      enter(isSale ? "SELL" : "BUY", { quantity: text(count) }, { priceLocal: text(price) });
      date = addDays(date, 1 + random(50));
      // The cancellation reverses both figures: a purchase of 4 at 25 EUR is undone by a quantity
      // of -4 and an amount of 100. No fee is typed, so the two cancel out exactly.
      const sign = isSale ? "" : "-";
      forms.push([
        { type: "CORRECTION", accountId, date },
        security,
        { quantity: `${sign}${text(count)}` },
        { amountEur: isSale ? `-${text(amountEur)}` : text(amountEur) },
      ]);
    };
    // No cash moves and no gain arises. The average cost travels with the shares and counts as
    // capital taken out of one account and paid into the other.
    const move = () => {
      const costEur = take(own, sold);
      const target = held(other, ticker);
      target.quantity += sold;
      target.costEur += costEur;
      paidInEur[accountId] -= costEur;
      paidInEur[other] += costEur;
      enter("CORRECTION", { quantity: `-${text(sold)}` }, { amountEur: "0" });
      date = addDays(date, 1 + random(10));
      forms.push([
        { type: "CORRECTION", accountId: other, date },
        security,
        { quantity: text(sold) },
        { amountEur: "0" },
      ]);
    };
    /** One for two: as a split, or as shares that cost nothing. */
    const receiveFree = () => {
      // A fraction that a split leaves is paid out.
      const isSplit = own.quantity % 2 === 0 && random(2) === 0;
      // 6 shares get 3, as a split of 2 to 3 would give; 7 get 4, which only the correction can
      // tell. The cost stays the same and spreads over more shares.
      const free = Math.ceil(own.quantity / 2);
      if (isSplit) enter("SPLIT", { ratioFrom: "2" }, { ratioTo: "3" });
      else enter("CORRECTION", { quantity: text(free) }, { amountEur: "0" }, { costEur: "0" });
      own.quantity += free;
    };
    // The whole cost passes to the successor without a gain. The number of new shares is drawn
    // freely and doesn't depend on how many are given up.
    const merge = () => {
      const successor = held(accountId, SUCCESSOR);
      enter("MERGER", { successorTicker: SUCCESSOR }, { successorQuantity: text(quantity) });
      successor.costEur += take(own, own.quantity);
      successor.quantity += quantity;
    };
    const receiveDividend = () => {
      const gross = 10 + random(30_000) / 100;
      const grossEur = gross * rate;
      const foreignEur = security === APPLE ? roundCents(0.15 * grossEur) : 0;
      // A broker abroad leaves the French levies to the tax return.
      const isLevied = security === TOTAL || random(2) === 0;
      // Days compare as text: "2025-12-31" sorts before "2026", "2026-01-01" after it. Of 100 EUR
      // gross in 2025, 30 are withheld in France: 17.20 as levies and 12.80 as the advance.
      const leviesRate = date < "2026" ? 0.172 : 0.186;
      const frenchEur = isLevied ? roundCents((leviesRate + 0.128) * grossEur) : 0;
      const taxEur = foreignEur + frenchEur;
      const receivedEur = roundCents(grossEur - taxEur);
      const amounts = [
        { amountLocal: text(gross) },
        { withholdingTaxEur: leaving(taxEur) },
        { amountEur: text(receivedEur) },
      ];
      // Gross less tax is what arrives, so two of the three amounts are enough to work out the
      // third.
      const told = shuffled(random, amounts).slice(0, 2 + random(2));
      // When both countries withhold, the total doesn't tell how much was foreign, so that part is
      // typed too.
      const asked = foreignEur && isLevied ? [{ foreignTaxEur: leaving(foreignEur) }] : [];
      enter("DIVIDEND", ...told, ...asked);
      cashEur[accountId] += receivedEur;
      declared.grossEur += grossEur;
      declared.creditEur += foreignEur;
      if (!isLevied) return;
      declared.leviedEur += grossEur;
      declared.advanceEur += frenchEur - roundCents(leviesRate * grossEur);
    };
    const pay = () => {
      const amountEur = 100 + random(50_000) / 100;
      const type = pick(random, ["CASH_DEPOSIT", "CASH_WITHDRAWAL", "FEE"] as const);
      const isDeposit = type === "CASH_DEPOSIT";
      forms.push([
        { ...base, type },
        { amountEur: isDeposit ? text(amountEur) : leaving(amountEur) },
      ]);
      // A fee lowers the cash like a withdrawal, but it isn't capital taken out, so paidInEur
      // stays as it was.
      const signedEur = isDeposit ? amountEur : -amountEur;
      cashEur[accountId] += signedEur;
      if (type !== "FEE") paidInEur[accountId] += signedEur;
    };

    // Actions listed twice are drawn more often.
    const always = [buy, buy, cancel, receiveDividend, pay];
    const withShares = [sell, sell, move, move, receiveFree, ...(random(3) === 0 ? [merge] : [])];
    // An empty holding would make take divide by 0.
    pick(random, own.quantity > 0 ? [...always, ...withShares] : always)();
  }
  return { forms, cashEur, paidInEur, shares, declared };
}

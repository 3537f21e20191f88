import { SHARE_TOLERANCE } from "./order";

export interface FifoLot {
  date: string;
  remainingQty: number;
  costPerShareEur: number;
}

/** The shares of one security, tranche by tranche: the oldest leave first. */
export class LotQueue {
  private lots: FifoLot[] = [];
  /** Everything before it is sold: a long journal must not walk over it again at each sale. */
  private firstOpen = 0;

  add(date: string, quantity: number, totalCostEur: number): void {
    const costPerShareEur = quantity > 0 ? totalCostEur / quantity : 0;
    this.lots.push({ date, remainingQty: quantity, costPerShareEur });
  }

  /** What was taken, and its cost; shares that aren't there are not taken. */
  consume(quantity: number): { taken: number; costEur: number } {
    let left = quantity;
    let costEur = 0;
    while (left > 0) {
      const lot = this.lots[this.firstOpen];
      if (!lot) break;
      const taken = Math.min(lot.remainingQty, left);
      if (taken > 0) {
        lot.remainingQty -= taken;
        left -= taken;
        costEur += taken * lot.costPerShareEur;
      }
      if (lot.remainingQty > 0) break;
      this.firstOpen += 1;
    }
    return { taken: quantity - left, costEur };
  }

  /** After a split each share has become `factor` shares. */
  multiply(factor: number): void {
    for (const lot of this.lots.slice(this.firstOpen)) {
      lot.remainingQty *= factor;
      lot.costPerShareEur /= factor;
    }
  }

  empty(): void {
    this.lots = [];
    this.firstOpen = 0;
  }

  open(): FifoLot[] {
    return this.lots.slice(this.firstOpen).filter((lot) => lot.remainingQty > SHARE_TOLERANCE);
  }
}

export type WealthCategory = "real_estate" | "savings" | "checking" | "other";

/** An asset outside the portfolio, valued by hand or by its monthly reconciliation. */
export interface WealthItem {
  id: string;
  label: string;
  category: WealthCategory;
  /** In `devise`; negative for an overdraft. */
  value: number;
  devise: string;
  ownerId?: string;
  /** "YYYY-MM": the first month that the reconciliation follows. */
  reconcileStartMonth?: string;
  openingDate?: string;
  createdAt: string;
  updatedAt: string;
}

export type LiabilityType = "mortgage" | "consumer" | "auto" | "student" | "other";

export interface Liability {
  id: string;
  label: string;
  type: LiabilityType;
  principal: number;
  /** 3 means 3 %. */
  annualRatePct: number;
  termMonths: number;
  startDate: string;
  dayOfMonth: number;
  devise: string;
  ownerId?: string;
  insuranceMonthly?: number;
  /** The whole monthly payment as the user typed it; it wins over the computed one. */
  monthlyPaymentOverride?: number;
  /** The checking or savings item from which the payments are debited. */
  debitedFromAccountId?: string;
  createdAt: string;
}

import { addMonths, currentMonth, monthsBetween } from "../core/format/calendar";

/*
 * The bank accounts of somebody who writes every payment on paper: a line for each month, struck
 * out or written over when he changes his mind. What he has is what he adds up.
 */

interface Line {
  account: string;
  month: string;
  /** The standing order, loan or transfer that it belongs to. */
  of: string;
  amount: number;
  isTicked: boolean;
}

interface StandingOrder {
  account: string;
  amount: number;
  everyMonths: number;
  /** A month in which it falls due. */
  dueIn: string;
  since: string;
}

interface PaperLoan {
  account: string | undefined;
  payment: number;
  start: string;
  months: number;
}

export class PaperLedger {
  lines: Line[] = [];
  orders = new Map<string, StandingOrder>();
  loans = new Map<string, PaperLoan>();
  locked = new Set<string>();
  /** What is worth something without being a bank account. */
  gold = 0;
  private lastMonths = new Map<string, string>();

  constructor(
    accounts: readonly string[],
    readonly firstMonth: string,
  ) {
    for (const account of accounts) this.lastMonths.set(account, addMonths(firstMonth, -1));
  }

  balance(account: string, until: string): number {
    const counted = this.lines.filter((line) => line.account === account && line.month <= until);
    return counted.reduce((total, { amount }) => total + amount, 0);
  }

  find(of: string, month: string, account?: string): Line | undefined {
    return this.lines.find(
      (line) =>
        line.of === of && line.month === month && line.account === (account ?? line.account),
    );
  }

  /** Whether the line may still be written over. */
  isFree({ account, month, isTicked }: Line): boolean {
    return !isTicked && !this.isLocked(account, month);
  }

  isLocked(account: string, month: string): boolean {
    return this.locked.has(`${account} ${month}`);
  }

  write(of: string, account: string, month: string, amount: number): void {
    this.lines.push({ of, account, month, amount, isTicked: false });
  }

  strike(line: Line): void {
    this.lines = this.lines.filter((other) => other !== line);
  }

  strikeAll(of: string, from = ""): void {
    for (const line of this.lines) {
      const isOver = line.of === of && line.month >= from;
      if (isOver && !this.isLocked(line.account, line.month)) this.strike(line);
    }
  }

  /** Turns the pages of an account up to a month, and writes on each what is due. */
  turnTo(account: string, month: string): void {
    for (const page of this.pages(addMonths(this.lastMonths.get(account) ?? month, 1), month)) {
      this.lastMonths.set(account, page);
      for (const [of, order] of this.orders) {
        if (order.account === account && isDue(order, page)) {
          this.write(of, account, page, order.amount);
        }
      }
      for (const [of, loan] of this.loans) {
        const isPaid = this.find(of, page) !== undefined;
        if (loan.account === account && isRunning(loan, page) && !isPaid) {
          this.write(of, account, page, -loan.payment);
        }
      }
    }
  }

  private pages(from: string, to: string): string[] {
    return Array.from({ length: Math.max(0, monthsBetween(from, to) + 1) }, (_, index) =>
      addMonths(from, index),
    );
  }

  private openPages(account: string, from: string): string[] {
    const pages = this.pages(from, this.lastMonths.get(account) ?? from);
    return pages.filter((page) => page >= this.firstMonth && !this.isLocked(account, page));
  }

  addOrder(of: string, order: StandingOrder): void {
    this.orders.set(of, order);
    for (const page of this.openPages(order.account, order.since)) {
      if (isDue(order, page)) this.write(of, order.account, page, order.amount);
    }
  }

  /**
   * He writes over what the bank hasn't booked, and on the page before him in any case, but not over what
   * he had raised from a later page on.
   */
  raiseOrder(of: string, from: string, amount: number): void {
    const order = this.orders.get(of);
    if (!order) return;
    const usual = order.amount;
    const shown = this.find(of, from)?.amount ?? usual;
    const earlier = this.lines.filter((line) => line.of === of && line.month < from);
    const last = earlier.sort((a, b) => (a.month < b.month ? -1 : 1)).at(-1);
    const isRaised = (former: number) =>
      former === shown || (former === usual && last?.amount === usual);
    if (isRaised(usual)) order.amount = amount;
    for (const page of this.openPages(order.account, from)) {
      const line = this.find(of, page);
      if (line && (!line.isTicked || page === from) && isRaised(line.amount)) line.amount = amount;
    }
  }

  /** A payment that comes in between is as high as the one before it. */
  changeRhythm(of: string, from: string, everyMonths: number, dueIn: string): void {
    const order = this.orders.get(of);
    if (!order) return;
    Object.assign(order, { everyMonths, dueIn });
    const before = this.lines.filter((line) => line.of === of);
    before.sort((a, b) => (a.month < b.month ? -1 : 1));
    for (const page of this.openPages(order.account, from)) {
      const line = this.find(of, page);
      if (line && !line.isTicked && !isDue(order, page)) this.strike(line);
      if (line || !isDue(order, page) || page < order.since) continue;
      const model = before.findLast(({ month }) => month < page) ?? before[0] ?? order;
      this.write(of, order.account, page, model.amount);
    }
  }

  addLoan(of: string, from: string, loan: PaperLoan): void {
    this.loans.set(of, loan);
    if (loan.account) this.writePayments(of, from, loan.account);
  }

  private writePayments(of: string, from: string, account: string): void {
    const loan = this.loans.get(of);
    for (const page of loan ? this.openPages(account, from) : []) {
      if (loan && isRunning(loan, page) && !this.find(of, page)) {
        this.write(of, account, page, -loan.payment);
      }
    }
  }

  raisePayment(of: string, from: string, payment: number): void {
    const loan = this.loans.get(of);
    if (!loan || loan.payment === payment) return;
    loan.payment = payment;
    for (const line of this.lines) {
      const isOfTheseTerms = line.month >= loan.start || line.month > currentMonth();
      if (line.of === of && line.month >= from && isOfTheseTerms && this.isFree(line)) {
        line.amount = -payment;
      }
    }
  }

  /**
   * Payments that were due before and aren't there were left out on purpose. Those that are stay where the
   * loan now starts later.
   */
  reschedule(of: string, from: string, start: string, months: number): void {
    const loan = this.loans.get(of);
    if (!loan) return;
    const before = { ...loan };
    Object.assign(loan, { start, months });
    for (const line of this.lines) {
      const wasDue = line.month < start && line.month <= currentMonth();
      const isOver = line.of === of && line.month >= from && !isRunning(loan, line.month);
      if (isOver && !wasDue && this.isFree(line)) this.strike(line);
    }
    for (const page of loan.account ? this.openPages(loan.account, from) : []) {
      const isNew = isRunning(loan, page) && !isRunning(before, page);
      if (loan.account && isNew && !this.find(of, page)) {
        this.write(of, loan.account, page, -loan.payment);
      }
    }
  }

  /** Money that never left the old account doesn't leave the new one either. */
  moveLoan(of: string, from: string, account: string | undefined): void {
    const loan = this.loans.get(of);
    if (!loan || loan.account === account) return;
    const lastPaid = loan.account && this.lastMonths.get(loan.account);
    const unpaid = lastPaid && lastPaid >= from ? addMonths(lastPaid, 1) : from;
    loan.account = account;
    for (const line of this.lines) {
      if (line.of !== of || line.month < from || !this.isFree(line)) continue;
      if (account && this.isLocked(account, line.month)) continue;
      this.strike(line);
      const lastMonth = account && this.lastMonths.get(account);
      if (account && lastMonth && line.month <= lastMonth) {
        this.write(of, account, line.month, line.amount);
      }
    }
    if (account) this.writePayments(of, unpaid, account);
  }
}

function isDue({ everyMonths, dueIn }: StandingOrder, month: string): boolean {
  return monthsBetween(dueIn, month) % everyMonths === 0;
}

function isRunning({ start, months }: PaperLoan, month: string): boolean {
  return month >= start && month < addMonths(start, months);
}

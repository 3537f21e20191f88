/*
 * Checks that the notice names a currency still at its built-in rate and goes away once the market
 * answers for it. Rates are changed in the real store, under a rendered notice.
 */
import { render, screen } from "@testing-library/react";
import { act } from "react";
import { expect, test } from "vitest";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { FX_SNAPSHOT, withAnsweredRates } from "../../core/reference/currencies";
import { position } from "../../testing/positions";
import { BuiltInRatesNotice } from "./BuiltInRatesNotice";

test("amounts at built-in rates are named, until the market has given its own", () => {
  const positions = [position({ ticker: "NVDA", devise: "USD" }), position({ ticker: "TTE.PA" })];
  portfolioStore.setState({ positions, fxRates: FX_SNAPSHOT });
  const { container } = render(<BuiltInRatesNotice />);
  expect(screen.getByText(/pour USD\..*9 mai 2026/)).toBeVisible();

  // Reads the current rates at each call, so answers build on one another as successive refreshes
  // would.
  const answered = (rates: object) =>
    act(() => {
      const { fxRates } = portfolioStore.getState();
      const timestamp = "2026-12-24T10:00:00Z";
      portfolioStore.setState({ fxRates: withAnsweredRates(fxRates, { timestamp, ...rates }) });
    });
  // An answer for another currency changes nothing for the dollar, so the notice must stay.
  answered({ GBP: 1.2 });
  expect(screen.getByText(/pour USD\./)).toBeVisible();
  answered({ USD: 0.9 });
  expect(container).toBeEmptyDOMElement();
  // What the service leaves out later keeps the last rate that it gave.
  answered({ GBP: 1.1, USD: 0.857, builtIn: "USD" });
  // The pound moves from 1.2 to 1.1, but the dollar's 0.857 is marked as built in and must not
  // replace 0.9.
  expect(portfolioStore.getState().fxRates).toMatchObject({ GBP: 1.1, USD: 0.9 });
  expect(container).toBeEmptyDOMElement();
});

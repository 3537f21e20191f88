/*
 * Checks that the journal page follows its address while it stays mounted, both in its title and
 * in the account handed to the import.
 */
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { Link, MemoryRouter } from "react-router";
import { expect, test } from "vitest";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { account } from "../../../testing/accounts";
import { brokerImportStore } from "../../requests/openers";
import { TransactionsPage } from "./TransactionsPage";

test("an address that changes, as after an import, leads to the journal of its account", async () => {
  // Both accounts must exist, or the page could fall back to all accounts.
  portfolioStore.setState({ hydrated: true, accounts: [account("first"), account("second")] });
  render(
    <MemoryRouter initialEntries={["/transactions?accountId=first"]}>
      <Link to="/transactions?accountId=second">imported</Link>
      <TransactionsPage />
    </MemoryRouter>,
  );
  const user = userEvent.setup();
  // The link sits beside the page in the same router, so only the query changes and no new page is
  // mounted.
  await user.click(screen.getByRole("link", { name: "imported" }));
  expect(screen.getByRole("heading", { level: 1 })).toHaveTextContent("second");
  // Several buttons may match, and the first in document order is used.
  const [importFile] = screen.getAllByRole("button", { name: /Importer/ });
  if (importFile) await user.click(importFile);
  expect(brokerImportStore.getState()).toEqual({ shown: { accountId: "second" } });
});

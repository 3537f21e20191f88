/*
 * Opens the settings page behind an in-memory router and checks which tab is selected: one named
 * in the address first, then the last clicked one, then the first. openSettings hands back the
 * router and the user, so that a test can click and navigate after the first drawing.
 */
import { render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { createMemoryRouter, RouterProvider } from "react-router";
import { beforeEach, expect, test } from "vitest";
import { ParametresPage } from "./ParametresPage";

const LAST_TAB = "kvn:settingsTab";
const DATA = "Données";
const ABOUT = "À propos";

beforeEach(() => localStorage.clear());

function openSettings(address: string) {
  const routes = [{ path: "/parametres", element: <ParametresPage /> }];
  const router = createMemoryRouter(routes, { initialEntries: [address] });
  render(<RouterProvider router={router} />);
  return { router, user: userEvent.setup() };
}

const openTab = () => screen.getByRole("tab", { selected: true }).textContent;

// "expert" is no tab: in the address it gives way to the last tab, and when that is "expert" too,
// the first tab opens.
test.each([
  ["?tab=data", "about", DATA],
  ["?tab=expert", "about", ABOUT],
  ["?tab=expert", "expert", "API & IA"],
  ["", null, "API & IA"],
])("the query %j with the last tab %j opens %s", (query, lastTab, expected) => {
  if (lastTab) localStorage.setItem(LAST_TAB, lastTab);
  openSettings(`/parametres${query}`);
  expect(openTab()).toBe(expected);
  // Opening the page writes nothing: only a click does.
  expect(localStorage.getItem(LAST_TAB)).toBe(lastTab);
});

test("a clicked tab stays until the address asks for another one", async () => {
  const { router, user } = openSettings("/parametres?tab=data");
  await user.click(screen.getByRole("tab", { name: ABOUT }));
  expect(openTab()).toBe(ABOUT);
  expect(localStorage.getItem(LAST_TAB)).toBe("about");
  expect(router.state.location.search).toBe("?tab=data");
  // The click left the address at tab=data, so it takes a new query to move the page.
  await router.navigate("/parametres?tab=preferences");
  await waitFor(() => expect(openTab()).toBe("Préférences"));
});

test("a transfer's PIN outlives a look at another tab", async () => {
  const { user } = openSettings("/parametres?tab=data");
  await user.click(screen.getByRole("button", { name: /Générer un PIN/ }));
  const pin = screen.getByText(/^\d{6}$/).textContent ?? "";
  await user.click(screen.getByRole("tab", { name: ABOUT }));
  // getByText finds hidden elements too: the PIN must still be in the document, only not shown.
  expect(screen.getByText(pin)).not.toBeVisible();
  await user.click(screen.getByRole("tab", { name: DATA }));
  expect(screen.getByText(pin)).toBeVisible();
});

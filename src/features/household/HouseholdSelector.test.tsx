/*
 * Tests the household selector together with the banner that names the holder in view, both
 * rendered on one page inside an in-memory router. Each test fills the real stores, renders the
 * page, works the menu as a user would, then reads the visible entries, the current path or the
 * active holder in the store. The stores outlive a test, so they are reset before each one. Labels
 * are expected in French except in the last test, which switches to English and back.
 */
import { act, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter, useLocation } from "react-router";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import type { Account } from "../../core/accounts/records";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { liabilitiesStore } from "../../core/wealth/liabilitiesStore";
import type { Liability, WealthCategory, WealthItem } from "../../core/wealth/records";
import { wealthStore } from "../../core/wealth/wealthStore";
import { switchLanguage } from "../../i18n/i18n";
import { HouseholdSelector } from "./HouseholdSelector";
import { TitulaireScopeBanner } from "./TitulaireScopeBanner";

/**
 * One fixed date serves every record, so no result depends on the day of the run.
 */
const createdAt = "2020-01-15T00:00:00.000Z";
const moi = { id: "moi", nom: "Moi", createdAt };
const lea = { id: "lea", nom: "Léa", createdAt };

/**
 * The label doubles as the id, so an expected path can be read off the label. The given fields are
 * spread last and win over the defaults; without an ownerId the account names no holder.
 */
function account(label: string, fields: Partial<Account> = {}): Account {
  const amounts = { liquidites: 0, apportsNets: 0 };
  return { id: label, type: "pea", label, currency: "EUR", ...amounts, createdAt, ...fields };
}

/**
 * Belongs to Léa, so that choosing it while Moi is in view has to change the holder.
 */
function item(label: string, category: WealthCategory): WealthItem {
  const dates = { createdAt, updatedAt: createdAt };
  return { id: label, label, category, value: 1, devise: "EUR", ownerId: "lea", ...dates };
}

/**
 * Prints the path and hash so that a test can see where a choice led.
 */
function Page({ variant }: { variant?: "mobile" }) {
  const { pathname, hash } = useLocation();
  return (
    <>
      <p data-testid="path">{pathname + hash}</p>
      <HouseholdSelector variant={variant ?? "sidebar"} />
      <TitulaireScopeBanner />
    </>
  );
}

/**
 * When no variant is given, the spread adds nothing and the prop is left out altogether, rather
 * than passed as undefined.
 */
function show(variant?: "mobile") {
  render(
    <MemoryRouter>
      <Page {...(variant && { variant })} />
    </MemoryRouter>,
  );
}

/**
 * The query form gives null instead of throwing, which lets a test assert that the selector is
 * absent.
 */
const selector = () => screen.queryByTestId("titulaire-selector");
/**
 * Menu items in document order, so the tests check the order of the entries as well as their
 * names.
 */
const entries = () => screen.getAllByRole("menuitem").map((entry) => entry.textContent);

async function openMenu(): Promise<void> {
  await userEvent.click(screen.getByTestId("titulaire-selector"));
}

/**
 * A string name has to match in full: "Moi" or "Livret" can't pick an entry that merely contains
 * it.
 */
async function choose(name: string): Promise<void> {
  await openMenu();
  await userEvent.click(screen.getByRole("menuitem", { name }));
}

// setState merges, so the stores' other fields and their actions stay in place.
beforeEach(() => {
  portfolioStore.setState({ titulaires: [moi], accounts: [], activeTitulaireId: "all" });
  wealthStore.setState({ items: [] });
  liabilitiesStore.setState({ liabilities: [] });
});

// The only account is archived, so a selector that counted it would appear and fail the test.
test("a single holder without holdings has nothing to choose; an archived account doesn't count", () => {
  portfolioStore.setState({ accounts: [account("Clos", { archivedAt: createdAt })] });
  show();
  expect(selector()).toBeNull();
});

// With one holder there is neither a household row nor a holder row: the menu holds just the
// account, and the trigger shows the short mobile label.
test("a single holder sees his holdings alone", async () => {
  portfolioStore.setState({ accounts: [account("PEA")] });
  show("mobile");
  expect(selector()).toHaveTextContent("Avoirs");
  await openMenu();
  expect(entries()).toEqual(["PEA"]);
});

// The account's owner matches neither holder, so PEA is listed under Moi. Léa's group is empty;
// its notice is a paragraph, not a menu item, and is therefore looked up apart from the entries.
test("a household lists each holder's holdings; those of a deleted holder go to the default one", async () => {
  portfolioStore.setState({
    titulaires: [moi, lea],
    accounts: [account("PEA", { ownerId: "deleted" })],
  });
  show();
  expect(selector()).toHaveTextContent("Tout le foyer");
  await openMenu();
  expect(entries()).toEqual(["Tout le foyer", "Moi", "PEA", "Léa"]);
  expect(screen.getByText("Aucun avoir")).toBeVisible();
});

// One case for each kind of target: an account page, a checking or savings page, and for property
// and debts an anchor on the summary page.
test.each([
  { name: "PEA de Léa", path: "/comptes/PEA de Léa" },
  { name: "Livret", path: "/comptes-courants/Livret" },
  { name: "Maison", path: "/synthese#patrimoine-Maison" },
  { name: "Crédit", path: "/synthese#patrimoine-Crédit" },
])(
  "choosing $name opens its page and shows its owner, unless the household is shown",
  async ({ name, path }) => {
    portfolioStore.setState({
      titulaires: [moi, lea],
      accounts: [account("PEA de Léa", { ownerId: "lea" })],
    });
    wealthStore.setState({ items: [item("Livret", "savings"), item("Maison", "real_estate")] });
    // The cast allows a debt with only the three fields that this test needs.
    const debt = { id: "Crédit", label: "Crédit", ownerId: "lea" } as Liability;
    liabilitiesStore.setState({ liabilities: [debt] });
    show();
    await choose(name);
    // The router may percent-encode spaces and accents, as in "PEA de Léa", so the path is decoded
    // before the comparison.
    expect(decodeURI(screen.getByTestId("path").textContent ?? "")).toBe(path);
    expect(portfolioStore.getState().activeTitulaireId).toBe("all");

    // Second pass, now with a single holder in view: the scope goes from "all" to "moi", then
    // choosing Léa's holding moves it to "lea".
    await choose("Moi");
    await choose(name);
    expect(portfolioStore.getState().activeTitulaireId).toBe("lea");
  },
);

test("the banner names the holder in view and leads back to the household", async () => {
  // Registered before the switch, so French comes back even if an assertion below fails.
  onTestFinished(() => act(() => void switchLanguage("fr")));
  await act(() => switchLanguage("en"));
  portfolioStore.setState({ titulaires: [moi, lea], activeTitulaireId: "moi" });
  show();
  // The stored name is "Moi", yet "Me" is expected: the default holder's name follows the
  // language.
  expect(selector()).toHaveTextContent("Me");
  expect(screen.getByTestId("titulaire-scope-banner")).toHaveTextContent("Filtered view: Me");
  await userEvent.click(screen.getByRole("button", { name: "Entire household" }));
  expect(screen.queryByTestId("titulaire-scope-banner")).toBeNull();
  expect(portfolioStore.getState().activeTitulaireId).toBe("all");
});

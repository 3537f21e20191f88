/*
 * Goes through the first-run tour by its buttons and the Escape key, inside a small page that can
 * open it again. The tests look mainly at how the tour ends: which settings are kept, which
 * callbacks run and how often, and where the router stands afterwards. They share one settings
 * store, which is set back to the defaults before each test.
 */
import { render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useState } from "react";
import { MemoryRouter, useLocation } from "react-router";
import { beforeEach, expect, onTestFinished, test, vi } from "vitest";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { dialogStore } from "../../core/requests/dialogs";
import { DEFAULT_SETTINGS } from "../../core/settings/normalize";
import { OnboardingWizard, type OnboardingWizardProps } from "./OnboardingWizard";

/**
 * Holds the open state as a real parent would, so that onClose makes the tour disappear and
 * "Rejouer" mounts it anew. The props come last and can replace either of the two set here.
 */
function Page(props: Partial<OnboardingWizardProps>) {
  const [isOpen, setIsOpen] = useState(true);
  return (
    <>
      <p data-testid="path">{useLocation().pathname}</p>
      <button type="button" onClick={() => setIsOpen(true)}>
        Rejouer
      </button>
      <OnboardingWizard open={isOpen} onClose={() => setIsOpen(false)} {...props} />
    </>
  );
}

/**
 * No button of the tour leads to /start, so finding that path at the end means that nothing has
 * navigated.
 */
function openTour(props: Partial<OnboardingWizardProps> = {}) {
  render(
    <MemoryRouter initialEntries={["/start"]}>
      <Page {...props} />
    </MemoryRouter>,
  );
}

const press = (name: string | RegExp) => userEvent.click(screen.getByRole("button", { name }));
const progress = () => screen.getByRole("heading", { level: 2 }).textContent;

/**
 * The tour opens on step 1, so step 3 takes two clicks and step 1 none.
 */
async function goToStep(number: number): Promise<void> {
  for (let step = 1; step < number; step += 1) await press("Suivant");
}

beforeEach(() => {
  localStorage.clear();
  portfolioStore.setState({ hydrated: true, _settingsLoaded: true, settings: DEFAULT_SETTINGS });
});

test.each([
  {
    name: "Escape before the last step",
    step: 3,
    // The ways to end are functions because they can act only once the tour is rendered and the
    // step reached.
    end: () => userEvent.keyboard("{Escape}"),
    isSkipped: true,
    path: "/start",
  },
  {
    name: "the button of a step's page",
    step: 5,
    // Leaves at step 5 of 11 but has no isSkipped: following a step's button doesn't count as
    // skipping the tour.
    end: () => press("Configurer ma clé API"),
    path: "/parametres",
  },
  { name: "the last step's end", step: 11, end: () => press("Terminer"), path: "/start" },
  { name: "an empty start", step: 11, end: () => press(/Commencer vide/), path: "/start" },
  { name: "the broker import", step: 11, end: () => press(/Import broker/), path: "/comptes" },
])("$name ends the tour and is remembered", async ({ step, end, isSkipped, path }) => {
  const onSkip = vi.fn();
  openTour({ onSkip });
  await goToStep(step);
  await end();
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
  const { settings } = portfolioStore.getState();
  expect(settings).toMatchObject({ wizardSeen: true, onboardingVoie: "all" });
  // Rows without isSkipped expect undefined, so a tour that wasn't skipped must leave this setting
  // unset, not false.
  expect(settings.wizardSkipped).toBe(isSkipped);
  expect(onSkip).toHaveBeenCalledTimes(isSkipped ? 1 : 0);
  await waitFor(() => expect(screen.getByTestId("path")).toHaveTextContent(path));
});

// Five of the eleven steps are about the stock market, which leaves six. The replay shows eleven
// again although "patrimoine" was saved, because the choice starts over with each opening.
test("who follows his whole wealth gets the short tour, and a replay starts afresh", async () => {
  openTour();
  expect(progress()).toBe("Étape 1 / 11");
  await press(/Mon patrimoine/);
  expect(progress()).toBe("Étape 1 / 6");
  const titles = [];
  for (let step = 1; step <= 6; step += 1) {
    titles.push(screen.getByRole("heading", { level: 3 }).textContent);
    if (step < 6) await press("Suivant");
  }
  expect(titles).toEqual([
    "Bienvenue sur Kestrovane",
    "Pourquoi KVN ?",
    "Tout votre patrimoine, pas que la bourse",
    "Choisissez votre moteur IA",
    "Planifiez votre long terme",
    "Par où voulez-vous commencer ?",
  ]);
  await press("Terminer");
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
  expect(portfolioStore.getState().settings.onboardingVoie).toBe("patrimoine");
  await press("Rejouer");
  expect(progress()).toBe("Étape 1 / 11");
});

test("a second click while the tour's end is saved starts the demonstration only once", async () => {
  const { updateSettings } = portfolioStore.getState();
  // The action was replaced through setState, which restoring mocks wouldn't undo, so the original
  // is put back by hand.
  onTestFinished(() => portfolioStore.setState({ updateSettings }));
  // Saving takes 100 ms here, which leaves time for the second click to arrive while the first is
  // still being handled.
  portfolioStore.setState({ updateSettings: () => new Promise((done) => setTimeout(done, 100)) });
  const onLaunchDemo = vi.fn();
  openTour({ onLaunchDemo });
  await goToStep(11);
  // No handler was given for this choice, so it must not be offered.
  expect(screen.queryByRole("button", { name: /Screenshot IA/ })).toBeNull();
  await userEvent.dblClick(screen.getByRole("button", { name: /Mode démo/ }));
  await waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
  // Leaves a second launch, had one been queued, the time to show itself before the count.
  await new Promise((done) => setTimeout(done, 100));
  expect(onLaunchDemo).toHaveBeenCalledTimes(1);
});

test("can be left where nothing can be saved, which is said", async () => {
  vi.spyOn(console, "error").mockReturnValue();
  vi.spyOn(Storage.prototype, "setItem").mockImplementation(() => {
    throw new DOMException("", "QuotaExceededError");
  });
  onTestFinished(() => void vi.restoreAllMocks());
  openTour();
  await userEvent.keyboard("{Escape}");
  await waitFor(() =>
    expect(dialogStore.getState().current?.title).toMatch(/Enregistrement impossible/),
  );
  // This page has no DialogHost to show the message, so it is answered directly in the store. The
  // tour must then close even though nothing was saved.
  const { current, _resolveConfirm } = dialogStore.getState();
  _resolveConfirm(current?.id ?? "", true);
  await waitFor(() => expect(screen.queryByRole("dialog")).not.toBeInTheDocument());
});

/*
 * Tests ApiTab through its real dialog, with the store's init and updateSettings replaced. Both
 * tests begin with settings that have not been loaded, since that is when saving a key could lose
 * others or fail unnoticed.
 */
import { render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter } from "react-router";
import { expect, test, vi } from "vitest";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { DEFAULT_SETTINGS } from "../../core/settings/normalize";
import { ApiTab } from "./ApiTab";

async function typeGeminiKey() {
  render(
    <MemoryRouter>
      <ApiTab />
    </MemoryRouter>,
  );
  const user = userEvent.setup();
  await user.click(screen.getByRole("button", { name: /Gemini/ }));
  await user.type(await screen.findByLabelText(/Clé API/), "AIza-new");
  await user.click(screen.getByRole("button", { name: /activer/i }));
}

test("a key saved while the settings still load keeps those of the other providers", async () => {
  const updateSettings = vi.fn(async () => {});
  // The other provider's key appears only when init runs. It reaches the expected call only if the
  // tab waits for the load and then reads the settings again.
  const init = async () => {
    const settings = { ...DEFAULT_SETTINGS, apiKeys: { groq: "gsk-old" } };
    portfolioStore.setState({ settings, _settingsLoaded: true });
  };
  portfolioStore.setState({
    settings: DEFAULT_SETTINGS,
    _settingsLoaded: false,
    init,
    updateSettings,
  });
  await typeGeminiKey();
  // The dialog closes only after a successful save, so its absence shows that updateSettings is
  // through.
  await vi.waitFor(() => expect(screen.queryByRole("dialog")).toBeNull());
  const apiKeys = { groq: "gsk-old", gemini: "AIza-new" };
  expect(updateSettings).toHaveBeenCalledWith(expect.objectContaining({ apiKeys }));
});

test("a key that can't be kept stays in the dialog, with the reason", async () => {
  portfolioStore.setState({
    settings: DEFAULT_SETTINGS,
    _settingsLoaded: false,
    // The load ends without setting _settingsLoaded, and updateSettings records an error instead
    // of throwing. The tab has to turn this state into a failure itself.
    init: async () => {},
    updateSettings: async () => portfolioStore.setState({ error: "backend injoignable" }),
  });
  await typeGeminiKey();
  expect(await screen.findByRole("alert")).toHaveTextContent("backend injoignable");
  expect(screen.getByLabelText(/Clé API/)).toHaveValue("AIza-new");
});

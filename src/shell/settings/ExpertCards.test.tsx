/*
 * Types into the expert fields as a user would and checks three things: the text in the field, the
 * settings as the app resolves them, and the raw record that is stored. The tables feed values
 * inside, outside and on the edge of the bounds through retype, which also leaves the field, since
 * that is when the display returns to the setting. Each case starts from the default settings,
 * marked as loaded.
 */
import { render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test, vi } from "vitest";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { resolveExpertSettings } from "../../core/settings/expert";
import { DEFAULT_SETTINGS } from "../../core/settings/normalize";
import { holdStoredDocuments } from "../../testing/slowStorage";
import { ExpertFiscalSettings, ExpertHistorySettings } from "./ExpertCards";

/**
 * Resolved, so defaults fill whatever the record leaves out. The last test reads the raw record
 * instead, where such gaps are the point.
 */
const stored = () => resolveExpertSettings(portfolioStore.getState().settings.expertSettings);

/**
 * Types one key at a time, so the values on the way are seen by the field too. The text must stand
 * exactly as typed before the tab key leaves the field and lets it be rewritten.
 */
async function retype(field: HTMLElement, text: string) {
  await userEvent.clear(field);
  // For an empty text the clearing is the whole edit.
  if (text) await userEvent.type(field, text);
  expect(field).toHaveDisplayValue(text);
  await userEvent.tab();
}

beforeEach(() => {
  portfolioStore.setState({ settings: DEFAULT_SETTINGS, _settingsLoaded: true });
});

test("a rate typed while the settings still load leaves the other expert settings alone", async () => {
  // A depth of 7 differs from the default of 3, so it survives only if the rate is merged into the
  // stored record and not into the defaults on screen.
  const expertSettings = { historySettings: { analysisDepth: 7 } };
  const { answer } = holdStoredDocuments({
    settings: { autoUpdateAuLancement: false, expertSettings },
  });
  portfolioStore.setState({ _settingsLoaded: false });
  render(<ExpertFiscalSettings />);
  await retype(screen.getByLabelText(/Prélèvements sociaux/), "9");
  // The stored settings arrive only now, after the rate was typed, so the write has to wait for
  // them; hence the polling below.
  answer();
  await waitFor(() => expect(stored().fiscalSettings.prelevementsSociauxPct).toBe(9));
  expect(stored().historySettings.analysisDepth).toBe(7);
  vi.restoreAllMocks();
});

// The flat tax in the hint is the typed levy plus the income tax of 12.8: 18.75 gives 31.55 and 0
// gives 12.8. A refused entry brings back 17.2, even though "61" passes through a valid 6 and "12
// x" through a valid 12.
test.each([
  {
    typed: "18,75",
    rate: 18.75,
    shown: "18,75",
    hint: "CTO 31,55 % (flat tax) · PEA > 5 ans 18,75 %",
  },
  { typed: "18,6", rate: 18.6, shown: "18,6", hint: "CTO 31,4 %" },
  { typed: "0", rate: 0, shown: "0", hint: "CTO 12,8 % (flat tax) · PEA > 5 ans 0 %" },
  { typed: "61", rate: 17.2, shown: "17,2", hint: "CTO 30 % (flat tax) · PEA > 5 ans 17,2 %" },
  { typed: "", rate: 17.2, shown: "17,2", hint: "CTO 30 %" },
  { typed: "12 x", rate: 17.2, shown: "17,2", hint: "CTO 30 %" },
])("social levies typed as '$typed' count as $rate %", async ({ typed, rate, shown, hint }) => {
  render(<ExpertFiscalSettings />);
  const field = screen.getByLabelText(/Prélèvements sociaux/);
  await retype(field, typed);
  expect(field).toHaveDisplayValue(shown);
  expect(stored().fiscalSettings).toMatchObject({ prelevementsSociauxPct: rate, irPfuPct: 12.8 });
  // Matches a part of the text, which is why some rows of the table give just the beginning of the
  // hint.
  expect(screen.getByText(/CTO/)).toHaveTextContent(hint);
});

// Rounding comes before the check of the bounds: 2.4 becomes 2 and 2.5 becomes 3. The bounds are 1
// and 10, so 11, 0 and an empty field fall back to the default of 3, although "11" starts with a
// valid 1.
test.each([
  { typed: "2,4", depth: 2 },
  { typed: "2,5", depth: 3 },
  { typed: "10", depth: 10 },
  { typed: "11", depth: 3 },
  { typed: "0", depth: 3 },
  { typed: "", depth: 3 },
])("a depth typed as '$typed' keeps $depth analyses", async ({ typed, depth }) => {
  render(<ExpertHistorySettings />);
  const field = screen.getByLabelText(/Profondeur des analyses/);
  await retype(field, typed);
  expect(field).toHaveDisplayValue(String(depth));
  expect(stored().historySettings.analysisDepth).toBe(depth);
});

test("the arrow keys step within the bounds", async () => {
  render(<ExpertFiscalSettings />);
  const field = screen.getByLabelText(/IR du PFU/);
  // Two steps of 0.1 from 12.8 must give exactly 13, with no trace of binary fractions.
  await userEvent.type(field, "{ArrowUp}{ArrowUp}");
  expect(stored().fiscalSettings.irPfuPct).toBe(13);
  await userEvent.clear(field);
  // At the upper bound a further step is clamped: 60.1 becomes 60.
  await userEvent.type(field, "60{ArrowUp}");
  expect(stored().fiscalSettings.irPfuPct).toBe(60);
});

test("only what was changed is stored, so that a new tax rate reaches the user", async () => {
  // As a record that was stored whole with its first change.
  const expertSettings = {
    ...resolveExpertSettings(undefined),
    stressTestSettings: { drawdownPct: 40 },
  };
  // This record holds every default explicitly beside one real change, the drawdown of 40. The
  // first edit must reduce it to the values that differ.
  portfolioStore.setState({ settings: { ...DEFAULT_SETTINGS, expertSettings } });
  render(<ExpertFiscalSettings />);
  const record = () => portfolioStore.getState().settings.expertSettings;
  await retype(screen.getByLabelText(/IR du PFU/), "13");
  expect(record()).toEqual({
    stressTestSettings: { drawdownPct: 40 },
    fiscalSettings: { irPfuPct: 13 },
  });
  // Going back to the default of 12.8 removes the whole fiscal group and does not store 12.8,
  // while the unrelated drawdown stays.
  await retype(screen.getByLabelText(/IR du PFU/), "12,8");
  expect(record()).toEqual({ stressTestSettings: { drawdownPct: 40 } });
});

/*
 * Checks the release notes and the places that announce them: the list starts with the running
 * version, opening the notes ends the announcement in each place, and a note without English text
 * falls back to French. Stored settings are cleared before each test, so that no announcement
 * carries over.
 */
import { act, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, onTestFinished, test } from "vitest";
import { markVersionLaunched } from "../../core/settings/whatsNew";
import { switchLanguage } from "../../i18n/i18n";
import { APP_VERSION } from "../../platform/product";
import { NewsPill, VersionChip } from "../layout/VersionChip";
import { ChangelogEntry } from "./ChangelogDialog";
import { CHANGELOG } from "./releases";

beforeEach(() => localStorage.clear());

test("the running version has its release notes, before those of the older ones", () => {
  expect(CHANGELOG[0]?.version).toBe(APP_VERSION);
  const dates = CHANGELOG.map((release) => release.date);
  // Sorts a copy, as sort changes its array. Days written year first sort as text, and two
  // releases of one day pass.
  expect(dates).toEqual([...dates].sort().reverse());
});

test("reading the news from one place ends their announcement everywhere", async () => {
  markVersionLaunched(true);
  render(
    <>
      <VersionChip />
      <NewsPill>
        <p>Gemini</p>
      </NewsPill>
    </>,
  );
  expect(screen.getByTestId("nouveautes-a-voir")).toBeVisible();
  // The pill holds its children back for as long as the news is unread.
  expect(screen.queryByText("Gemini")).toBeNull();

  await userEvent.click(screen.getByTestId("nouveautes-a-voir-mobile"));
  expect(await screen.findByRole("dialog", { name: /Historique des versions/ })).toBeVisible();
  expect(screen.queryByTestId("nouveautes-a-voir")).toBeNull();
  expect(screen.getByText("Gemini")).toBeInTheDocument();

  await userEvent.keyboard("{Escape}");
  expect(screen.queryByRole("dialog")).toBeNull();
  expect(screen.getByRole("button", { name: `v${APP_VERSION}` })).toBeVisible();
});

test("a note that was never translated is shown in French", async () => {
  // Registered before the switch, so that French returns even if the test fails.
  onTestFinished(() => act(() => void switchLanguage("fr")));
  await act(() => switchLanguage("en"));
  const entry = {
    version: "9.0.0",
    date: "2026-12-03",
    title: "Un titre",
    changes: [{ type: "breaking", description: "Une note" } as const],
  };
  render(<ChangelogEntry entry={entry} isLatest={false} />);
  // "Breaking" is the English label, which proves that the language did change around the French
  // texts.
  for (const text of ["Un titre", "Une note", "Breaking"]) {
    expect(screen.getByText(text)).toBeVisible();
  }
});

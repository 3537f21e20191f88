/*
 * Renders the guide page, a single chapter, the privacy dialog and the licences dialog, then
 * checks what a reader sees and what the callbacks receive. Texts are looked up in French, so the
 * tests count on French as the language of the interface. The chapters, policies and credits are
 * the real ones, not samples, so a change to those can fail a test too.
 */
import { render, screen, within } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter } from "react-router";
import { expect, test, vi } from "vitest";
import { LicensesDialog } from "./credits/LicensesDialog";
import { ChapterContent } from "./manual/ChapterContent";
import { UserDocsPage } from "./manual/UserDocsPage";
import { getPrivacyPolicy, PrivacyDialog } from "./privacy/PrivacyDialog";

const CHAPTER = "06-fiscalite-fr";

test("the chapter of the address opens, and the next one follows it", async () => {
  render(
    <MemoryRouter initialEntries={[`/aide?chapter=${CHAPTER}`]}>
      <UserDocsPage />
    </MemoryRouter>,
  );
  // The text comes from a promise, and the pager is drawn only together with it, so the button
  // below can't be found before this wait is over.
  await screen.findByRole("heading", { name: /^6\. / });
  await userEvent.click(screen.getByRole("button", { name: /^Suivant/ }));
  // The page holds the chapter list twice, folded and beside the text, so more than one button can
  // be the current one.
  const current = screen.getAllByRole("button", { current: "page" });
  expect(current[0]).toHaveTextContent("Mode démo & Backup");
});

test("a chapter shows no markup of its own, and follows only links that lead somewhere", async () => {
  const openChapter = vi.fn();
  const text = [
    "<img src=x onerror=alert(1)> [six](06-fiscalite-fr.md#pea) [site](https://example.org)",
    "[plan](../plan.md) [script](javascript:alert(1)) ![La page Comptes](img/fr/99-absent.webp)",
  ].join(" ");
  const { container } = render(<ChapterContent text={text} onInternalLink={openChapter} />);
  // Covers both the raw tag and the picture that has no file; the latter leaves its alternative
  // text.
  expect(container.querySelector("img")).toBeNull();
  expect(screen.getByText("La page Comptes")).toBeVisible();
  // Compared as a whole list, so a script or a file outside the manual would fail here if it
  // became a link.
  expect(screen.getAllByRole("link").map((link) => link.getAttribute("href"))).toEqual([
    "https://example.org",
  ]);
  expect(screen.getByText("plan")).toHaveAttribute(
    "title",
    expect.stringMatching(/\.\.\/plan.md$/),
  );
  // The callback gets the id alone, without the `#pea` of the address.
  await userEvent.click(screen.getByRole("button", { name: "six" }));
  expect(openChapter).toHaveBeenCalledExactlyOnceWith(CHAPTER);
});

test("the policy says the same in both languages", () => {
  // Reduces a policy to what must not differ between languages: section ids, kinds of block,
  // number of items, cells per row and linked addresses. The wording is left out.
  const shape = (language: string) =>
    getPrivacyPolicy(language).sections.map(({ id, body }) => [
      id,
      body.map((block) => [
        block.kind,
        block.kind === "ul" && block.items.length,
        block.kind === "table" && block.rows.map((cells) => cells.length),
        // Who receives something is named by the same address.
        JSON.stringify(block)
          .match(/\]\(https:[^)]+(?=\))/g)
          ?.filter((a) => !a.includes("kestrovane")),
      ]),
    ]);
  expect(shape("en-GB")).toEqual(shape("fr"));
});

test("the policy is read and closed", async () => {
  const close = vi.fn();
  render(<PrivacyDialog open onClose={close} />);
  expect(screen.getByText(/26 août 2026/)).toBeVisible();
  expect(screen.getByText("Chine").tagName).toBe("STRONG");
  await userEvent.keyboard("{Escape}");
  expect(close).toHaveBeenCalledOnce();
});

test("the credits name this build's own components and are searched by name or licence", async () => {
  render(<LicensesDialog open onClose={() => {}} />);
  // The first list holds the licence badges, the second the rows. It is a function because the
  // rows must be read again after each change of the search.
  const rows = () => within(screen.getAllByRole("list")[1] as HTMLElement).getAllByRole("listitem");
  expect(screen.getByRole("link", { name: "react" })).toHaveAttribute(
    "href",
    "https://github.com/react/react",
  );
  expect(screen.queryByText("vitest")).toBeNull();
  const all = rows().length;
  await userEvent.type(screen.getByRole("searchbox"), " OFL ");
  expect(rows().length).toBeLessThan(all);
  expect(rows()[0]).toHaveTextContent("@fontsource");
  // Typed behind what is already there, so the search is now "OFL xyz" once trimmed, which matches
  // nothing.
  await userEvent.type(screen.getByRole("searchbox"), "xyz");
  expect(screen.getByText("Aucun résultat.")).toBeVisible();
});

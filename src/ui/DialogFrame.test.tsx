/*
 * Checks the dialog frame as a user meets it: where it is drawn, where the focus goes when it
 * opens, closes or gives way to another, what submits it and what scrolls into view. The tests
 * render small pages made for the purpose and drive them with clicks and keys through `userEvent`.
 * The focus may move later than the press that causes it, so the checks wait for it.
 */
import { render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { useState } from "react";
import { expect, test, vi } from "vitest";
import { DialogFrame, type DialogFrameProps } from "./DialogFrame";
import { Menu, MenuItem } from "./Menu";
import { Cell, RowOpener, TableRow } from "./Table";
import { Tabs } from "./Tabs";
import { TextField } from "./TextField";

/**
 * The given props come last on the frame, so a test can add `onSubmit` or `busy` to it. Whether
 * the dialog is open is this component's own state, so a rerender with other props leaves it open.
 */
function Page(props: Partial<DialogFrameProps>) {
  const [isOpen, setIsOpen] = useState(false);
  return (
    <div id="kvn-app">
      <Menu trigger={<button type="button">Actions</button>}>
        <MenuItem onSelect={() => setIsOpen(true)}>Renommer</MenuItem>
      </Menu>
      <DialogFrame open={isOpen} onClose={() => setIsOpen(false)} title="Renommer" {...props}>
        <TextField label="Nom" />
      </DialogFrame>
    </div>
  );
}

async function openFromMenu(): Promise<void> {
  await userEvent.click(screen.getByText("Actions"));
  await userEvent.click(screen.getByRole("menuitem", { name: "Renommer" }));
  // Later keystrokes go to whatever has the focus, so the helper ends only when the field has it.
  // The frame focuses a field only where the pointer isn't coarse, which it also assumes where
  // `matchMedia` is missing.
  await waitFor(() => expect(screen.getByLabelText("Nom")).toHaveFocus());
}

test("a dialog opened from a menu lies in the container and gives the focus back to the menu's button", async () => {
  render(<Page />);
  await openFromMenu();
  expect(document.getElementById("kvn-app")).toContainElement(screen.getByRole("dialog"));
  await userEvent.keyboard("{Escape}");
  expect(screen.queryByRole("dialog")).not.toBeInTheDocument();
  await waitFor(() => expect(screen.getByText("Actions")).toHaveFocus());
});

test("Enter in a field submits, and nothing closes or submits while busy", async () => {
  const onSubmit = vi.fn();
  const { rerender } = render(<Page onSubmit={onSubmit} submitLabel="Enregistrer" />);
  await openFromMenu();
  await userEvent.keyboard("PEA{Enter}");
  expect(onSubmit).toHaveBeenCalledOnce();

  // The same `Page` stays mounted, so the dialog and the typed text are kept and only `busy`
  // changes.
  rerender(<Page onSubmit={onSubmit} submitLabel="Enregistrer" busy />);
  await userEvent.keyboard("{Enter}{Escape}");
  expect(onSubmit).toHaveBeenCalledOnce();
  expect(screen.getByLabelText("Nom")).toHaveDisplayValue("PEA");
});

test("the buttons stay above a keyboard that covers the page", async () => {
  // A bare event target with writable fields, so the test can change the height and announce it
  // itself.
  const viewport = Object.assign(new EventTarget(), { height: 768, offsetTop: 0, scale: 1 });
  vi.stubGlobal("visualViewport", viewport);
  vi.stubGlobal("innerHeight", 768);
  const inset = () => document.documentElement.style.getPropertyValue("--keyboard-inset");
  render(<DialogFrame open onClose={() => {}} title="Renommer" />);
  // The page is 768 high: a visible 468 leaves 300 covered, and the full 768 leaves none.
  for (const [height, covered] of [
    [468, "300px"],
    [768, "0px"],
  ] as const) {
    viewport.height = height;
    viewport.dispatchEvent(new Event("resize"));
    expect(inset()).toBe(covered);
  }
  vi.unstubAllGlobals();
});

/**
 * The dialog is opened by one of the rows, so a rerender without that row removes the very element
 * that got the focus back.
 */
function List({ rows }: { rows: string[] }) {
  const [asked, setAsked] = useState<string | null>(null);
  return (
    <main>
      {rows.map((row) => (
        <button type="button" key={row} onClick={() => setAsked(row)}>
          {row}
        </button>
      ))}
      <DialogFrame open={asked !== null} onClose={() => setAsked(null)} title="Supprimer ?" />
    </main>
  );
}

test("what a dialog deleted leaves the focus to its neighbour, whenever it goes", async () => {
  const { rerender } = render(<List rows={["Un", "Deux", "Trois"]} />);
  await userEvent.click(screen.getByText("Deux"));
  await userEvent.keyboard("{Escape}");
  await waitFor(() => expect(screen.getByText("Deux")).toHaveFocus());
  // The row goes only after the dialog has closed and the focus is back on it. The neighbour
  // before it, "Un", must then take the focus.
  rerender(<List rows={["Un", "Trois"]} />);
  await waitFor(() => expect(screen.getByText("Un")).toHaveFocus());
});

function Rows() {
  const [isOpen, setIsOpen] = useState(false);
  const open = () => setIsOpen(true);
  return (
    <>
      <button type="button">Accueil</button>
      <table>
        <tbody>
          <TableRow onOpen={open}>
            <Cell>
              <RowOpener onClick={open}>Apple</RowOpener>
            </Cell>
            <Cell>20</Cell>
          </TableRow>
        </tbody>
      </table>
      <DialogFrame open={isOpen} onClose={() => setIsOpen(false)} title="Apple" />
    </>
  );
}

test("a dialog opened by a click beside a row's name gives the focus back to the row", async () => {
  render(<Rows />);
  // The click lands on cell text beside the `RowOpener`, and yet that button is expected to get
  // the focus in the end.
  await userEvent.click(screen.getByText("20"));
  await userEvent.keyboard("{Escape}");
  await waitFor(() => expect(screen.getByText("Apple")).toHaveFocus());
});

/**
 * Each step is a frame of its own, so going on removes the first and mounts the second in one
 * render. The first has no `onClose`, so only its primary action leads on.
 */
function Steps() {
  const [step, setStep] = useState(0);
  return (
    <main>
      <button type="button" onClick={() => setStep(1)}>
        Ouvrir
      </button>
      <button type="button">Autre</button>
      {step === 1 && <DialogFrame open title="Un" onSubmit={() => setStep(2)} />}
      {step === 2 && <DialogFrame open title="Deux" onClose={() => setStep(0)} />}
    </main>
  );
}

test("a step that takes another one's place leads back to where the first was opened", async () => {
  render(<Steps />);
  await userEvent.click(screen.getByText("Ouvrir"));
  await userEvent.click(screen.getByText("Valider"));
  await screen.findByRole("dialog", { name: "Deux" });
  // The second dialog was mounted while the first was still there, yet closing it must lead to the
  // button on the page that opened the first.
  await userEvent.keyboard("{Escape}");
  await waitFor(() => expect(screen.getByText("Ouvrir")).toHaveFocus());
});

test("the page below gets no focus while one step takes another one's place", async () => {
  render(<Steps />);
  await userEvent.click(screen.getByText("Ouvrir"));
  const onFocus = vi.fn();
  // Added after the click, so the focus that the click itself gave the button isn't counted.
  screen.getByText("Ouvrir").addEventListener("focus", onFocus);
  await userEvent.click(screen.getByText("Valider"));
  const next = await screen.findByRole("dialog", { name: "Deux" });
  // An event that must not happen can't be waited for, so 20 ms are left for a late focus to show
  // itself.
  await new Promise((resolve) => setTimeout(resolve, 20));
  expect(next).toContainElement(document.activeElement as HTMLElement);
  expect(onFocus).not.toHaveBeenCalled();
});

/**
 * The button is disabled from the first press on, also after the dialog has gone, so it can't take
 * the focus back.
 */
function LoadingTab() {
  const [tab, setTab] = useState("data");
  const [step, setStep] = useState<"idle" | "busy" | "asked" | "loading">("idle");
  const load = () => {
    setStep("busy");
    // The timer puts the question in a later render than `busy`, so the button is already disabled
    // when the dialog opens.
    setTimeout(() => setStep("asked"));
  };
  return (
    <main>
      <Tabs
        label="Réglages"
        tabs={["api", "data"].map((value) => ({ value, label: value }))}
        value={tab}
        onChange={setTab}
      >
        <button type="button" disabled={step !== "idle"} onClick={load}>
          Charger
        </button>
        <button type="button">Autre</button>
      </Tabs>
      <DialogFrame open={step === "asked"} title="Charger ?" onSubmit={() => setStep("loading")} />
    </main>
  );
}

test("the focus that leaves a button at work opens no other tab", async () => {
  render(<LoadingTab />);
  await userEvent.click(screen.getByText("Charger"));
  await userEvent.click(await screen.findByText("Valider"));
  await waitFor(() => {
    expect(screen.getByRole("tabpanel")).toContainElement(document.activeElement as HTMLElement);
  });
  // `data` is the second tab, so a focus that strayed to the first and chose it would show here.
  expect(screen.getByRole("tab", { name: "data" })).toHaveAttribute("aria-selected", "true");
});

/**
 * The surrounding `div` stays while its content is swapped, so the opener vanishes and a set of
 * tabs stands in its place.
 */
function Site({ hasMoved }: { hasMoved: boolean }) {
  const [isOpen, setIsOpen] = useState(false);
  const [tab, setTab] = useState("data");
  const tabs = ["api", "data"].map((value) => ({ value, label: value }));
  return (
    <main>
      <div>
        {hasMoved ? (
          <Tabs key="settings" label="Réglages" tabs={tabs} value={tab} onChange={setTab}>
            <button type="button">Exporter</button>
          </Tabs>
        ) : (
          <p key="account">
            <button type="button" onClick={() => setIsOpen(true)}>
              Archiver
            </button>
          </p>
        )}
      </div>
      <DialogFrame open={isOpen} onClose={() => setIsOpen(false)} title="Archiver ?" />
    </main>
  );
}

test("a page that follows a dialog keeps the tab it was opened with", async () => {
  const { rerender } = render(<Site hasMoved={false} />);
  await userEvent.click(screen.getByText("Archiver"));
  await userEvent.keyboard("{Escape}");
  await waitFor(() => expect(screen.getByText("Archiver")).toHaveFocus());
  rerender(<Site hasMoved />);
  const shown = await screen.findByRole("tab", { name: "data" });
  await waitFor(() => expect(shown).toHaveFocus());
  expect(shown).toHaveAttribute("aria-selected", "true");
});

/**
 * The first alert is there from the start and the second only after a submit, which is the
 * difference the frame has to tell.
 */
function Refusing() {
  const [isRefused, setIsRefused] = useState(false);
  return (
    <DialogFrame open title="Acheter" onSubmit={() => setIsRefused(true)}>
      <p role="alert">Titre non éligible</p>
      {isRefused && <p role="alert">Quantité invalide</p>}
    </DialogFrame>
  );
}

test("what refuses the form comes into view, and not a warning that stood there before", async () => {
  const shown: (string | null)[] = [];
  Element.prototype.scrollIntoView = function (this: Element) {
    shown.push(this.textContent);
  };
  render(<Refusing />);
  // Forgets what opening the dialog may have scrolled, so only the answer to the press is counted.
  shown.length = 0;
  await userEvent.click(screen.getByRole("button", { name: "Valider" }));
  expect(shown).toEqual(["Quantité invalide"]);
});

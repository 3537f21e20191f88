/*
 * Drives the dialogs as a user would, by role, name and keyboard, and checks what the caller gets
 * back. Most tests render `DialogHost`, ask through the request functions and await the promise
 * after answering; the last one renders `PromptDialog` and controls its open state by rendering
 * again. The button names are the French texts of the interface.
 */
import { render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { expect, test, vi } from "vitest";
import { openAlert, openConfirm, openPrompt } from "../../core/requests/dialogs";
import { DialogFrame } from "../DialogFrame";
import { DialogHost } from "./DialogHost";
import { PromptDialog } from "./PromptDialog";

const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));
/**
 * Waits, since a question asked from outside React appears only after the next render.
 */
const shown = (title: string) => screen.findByRole("dialog", { name: title });

test.each([
  { name: "a confirm is refused", ask: () => openConfirm({ title: "Q" }), answer: false },
  { name: "an alert is read", ask: () => openAlert({ title: "Q" }), answer: true },
  { name: "a prompt is given up", ask: () => openPrompt({ title: "Q" }), answer: null },
])("by Escape $name", async ({ ask, answer }) => {
  render(<DialogHost />);
  const asked = ask();
  await shown("Q");
  await userEvent.keyboard("{Escape}");
  expect(await asked).toBe(answer);
  expect(screen.queryByRole("dialog")).not.toBeInTheDocument();
});

// The shared `told` list records boxes and answers in the order in which they come.
test("questions wait their turn, each with a box of its own", async () => {
  render(<DialogHost />);
  const told: string[] = [];
  const ask = (title: string) =>
    openConfirm({
      title,
      checkboxLabel: "Aussi le reste",
      onCheckbox: (checked) => told.push(`${title} box ${checked}`),
    }).then((answer) => told.push(`${title} ${answer}`));
  // All three are asked before the first is shown, so two of them have to wait.
  const answers = [ask("Un"), ask("Deux"), ask("Trois")];

  await shown("Un");
  await userEvent.click(screen.getByRole("checkbox"));
  await press("Confirmer");
  await shown("Deux");
  // The tick given to "Un" must not carry over.
  expect(screen.getByRole("checkbox")).not.toBeChecked();
  await userEvent.click(screen.getByRole("checkbox"));
  await press("Annuler");
  await shown("Trois");
  await press("Confirmer");
  await Promise.all(answers);
  // "Deux" was ticked and then cancelled, so its box is missing here. "Trois" was confirmed
  // unticked and reports false.
  expect(told).toEqual(["Un box true", "Un true", "Deux false", "Trois box false", "Trois true"]);
});

test("Enter answers with the button that has the focus: yes, but never to a risky question", async () => {
  render(<DialogHost />);
  const harmless = openConfirm({ title: "Continuer ?" });
  // The focus comes 50 ms late; Enter pressed earlier would not reach the button.
  await waitFor(() => expect(screen.getByText("Confirmer")).toHaveFocus());
  await userEvent.keyboard("{Enter}");
  expect(await harmless).toBe(true);

  const risky = openConfirm({ title: "Supprimer ?", tone: "danger", confirmLabel: "Supprimer" });
  await waitFor(() => expect(screen.getByText("Annuler")).toHaveFocus());
  await userEvent.keyboard("{Enter}");
  expect(await risky).toBe(false);
});

test("a prompt keeps what was typed until it is accepted", async () => {
  render(<DialogHost />);
  const asked = openPrompt({
    title: "Renommer",
    inputLabel: "Nom",
    initialValue: "PEA",
    validate: (text) => (text === "" ? "Le nom ne peut pas être vide." : undefined),
  });
  const field = await screen.findByLabelText("Nom");
  await waitFor(() => expect(field).toHaveFocus());
  expect(field).toHaveAttribute("maxlength", "120");
  // The spaces replace "PEA" and are trimmed to "", which `validate` refuses.
  await userEvent.keyboard("   {Enter}"); // the old name was selected
  expect(field).toHaveAccessibleDescription("Le nom ne peut pas être vide.");
  await userEvent.keyboard("CTO ");
  // Typing has cleared the error, though nothing was judged again. The field now holds "   CTO ",
  // spaces included.
  expect(field).toBeValid();
  await userEvent.keyboard("{Enter}");
  expect(await asked).toBe("CTO");
});

test("Enter on a prompt's closing buttons cancels", async () => {
  render(<DialogHost />);
  for (const name of ["Annuler", "Fermer"]) {
    const asked = openPrompt({ title: "PIN", initialValue: "123456" });
    // Wait for the field to take the focus first, or its timer would take it back from the button.
    await waitFor(() => expect(screen.getByRole("textbox")).toHaveFocus());
    screen.getByRole("button", { name }).focus();
    await userEvent.keyboard("{Enter}");
    expect(await asked).toBeNull();
  }
});

test("a question raised inside a page dialog lies above it and leaves it open", async () => {
  const onClose = vi.fn();
  const onSubmit = vi.fn();
  render(
    <>
      <DialogFrame open onClose={onClose} title="Page" onSubmit={onSubmit} />
      <DialogHost />
    </>,
  );
  const asked = openPrompt({ title: "Nom ?", initialValue: "PEA" });
  await waitFor(() => expect(screen.getByRole("textbox")).toHaveFocus());
  await userEvent.keyboard("{Enter}");
  expect(await asked).toBe("PEA");
  const confirmed = openConfirm({ title: "Sûr ?" });
  await shown("Sûr ?");
  // Two dialogs are open now, and Escape must reach the upper one alone.
  await userEvent.keyboard("{Escape}");
  expect(await confirmed).toBe(false);
  expect(onClose).not.toHaveBeenCalled();
  // Enter in the prompt has not submitted the page dialog's form either.
  expect(onSubmit).not.toHaveBeenCalled();
});

test("a page's own prompt starts anew each time it opens", async () => {
  const onSubmit = vi.fn();
  const prompt = (open: boolean, initialValue: string) => (
    <PromptDialog
      open={open}
      title="Renommer"
      inputLabel="Nom"
      initialValue={initialValue}
      onSubmit={onSubmit}
      onCancel={() => {}}
    />
  );
  const { rerender } = render(prompt(true, "Moi"));
  // `type` clicks the field first, which stops the timer that would select the text, so the words
  // are added after "Moi".
  await userEvent.type(screen.getByLabelText("Nom"), " et lui ");
  await press("Valider");
  expect(onSubmit).toHaveBeenCalledWith("Moi et lui");
  // The initial value, and with it the key, stays the same: here it is closing that discards the
  // typed text.
  rerender(prompt(false, "Moi"));
  rerender(prompt(true, "Moi"));
  expect(screen.getByLabelText("Nom")).toHaveDisplayValue("Moi");
  // This time the dialog stays open, and the changed key replaces the form.
  rerender(prompt(true, "Camille"));
  expect(screen.getByLabelText("Nom")).toHaveDisplayValue("Camille");
  expect(screen.getByLabelText("Nom")).toHaveAttribute("maxlength", "80");
});

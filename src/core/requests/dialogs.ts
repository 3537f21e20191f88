import { createStore } from "zustand/vanilla";

interface AnswerFields {
  title: string;
  message?: string;
  /** Shown in a warning box under the message. */
  warning?: string;
  /** Shown last, in a small monospace box. */
  detail?: string;
  tone?: "danger" | "primary";
  confirmLabel?: string;
}

export interface ConfirmFields extends AnswerFields {
  cancelLabel?: string;
  checkboxLabel?: string;
  /** Called with the state of the checkbox when the user confirms. */
  onCheckbox?: (checked: boolean) => void;
}

type AlertFields = AnswerFields;

export interface PromptFields {
  title: string;
  description?: string;
  inputLabel?: string;
  placeholder?: string;
  initialValue?: string;
  submitLabel?: string;
  cancelLabel?: string;
  /** Given the trimmed text; an answer is shown as the error and keeps the prompt open. */
  validate?: (text: string) => string | undefined;
}

export type DialogRequest =
  | ({ id: string; kind: "confirm" } & ConfirmFields)
  | ({ id: string; kind: "alert" } & AlertFields)
  | ({ id: string; kind: "prompt" } & PromptFields);

type Answer = boolean | string | null;

interface DialogState {
  /** The request on screen; further ones wait their turn. */
  current: DialogRequest | null;
  waiting: DialogRequest[];
  _resolveConfirm: (id: string, answer: boolean) => void;
  _resolvePrompt: (id: string, answer: string | null) => void;
}

const answerers = new Map<string, (answer: Answer) => void>();

export const dialogStore = createStore<DialogState>()((set, get) => {
  function settle(id: string, answer: Answer): void {
    const answerer = answerers.get(id);
    if (!answerer) return; // a closing dialog may answer twice
    answerers.delete(id);
    const [next = null, ...waiting] = get().waiting;
    set({ current: next, waiting });
    answerer(answer);
  }
  return { current: null, waiting: [], _resolveConfirm: settle, _resolvePrompt: settle };
});

let lastId = 0;

function open<Result extends Answer>(request: (id: string) => DialogRequest): Promise<Result> {
  lastId += 1;
  const shown = request(`dialog-${lastId}`);
  return new Promise((resolve) => {
    answerers.set(shown.id, (answer) => resolve(answer as Result));
    const { current, waiting } = dialogStore.getState();
    dialogStore.setState(current ? { waiting: [...waiting, shown] } : { current: shown });
  });
}

/** True only when the user pressed the confirming button. */
export function openConfirm(fields: ConfirmFields): Promise<boolean> {
  return open((id) => ({ ...fields, id, kind: "confirm" }));
}

/** Settles once the user has closed the message. */
export function openAlert(fields: AlertFields): Promise<boolean> {
  return open((id) => ({ ...fields, id, kind: "alert" }));
}

/** The trimmed text, or null when the user gave up. */
export function openPrompt(fields: PromptFields): Promise<string | null> {
  return open((id) => ({ ...fields, id, kind: "prompt" }));
}

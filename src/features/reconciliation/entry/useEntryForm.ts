import { useState } from "react";
import { alertSaveFailure } from "../../../core/requests/saveFailure";
import { useSubmitOnce } from "../../../ui/useSubmitOnce";
import { draftOfForm, type EntryForm, faultsOfEntry, type ReconcileEntryDraft } from "./entryForm";

interface EntryFormOptions {
  start: () => EntryForm;
  month: string;
  isRecurring: boolean;
  /** Also given what the form showed when it was opened, unless that was no whole entry. */
  save: (draft: ReconcileEntryDraft, shown: ReconcileEntryDraft | null) => Promise<unknown>;
  onClose: () => void;
}

/** What was typed survives a refusal: the dialog closes only once it is saved. */
export function useEntryForm({ start, month, isRecurring, save, onClose }: EntryFormOptions) {
  const [shown] = useState(start);
  const [form, setForm] = useState(shown);
  const [hasTried, setHasTried] = useState(false);
  const faults = faultsOfEntry(form, month, isRecurring);
  const change = (changes: Partial<EntryForm>) =>
    setForm((current) => ({ ...current, ...changes }));

  const { submit, busy } = useSubmitOnce(async () => {
    setHasTried(true);
    const draft = draftOfForm(form);
    if (faults.length > 0 || !draft) return;
    try {
      await save(draft, draftOfForm(shown));
      onClose();
    } catch (error) {
      await alertSaveFailure(error);
    }
  });
  return { form, change, faults: hasTried ? faults : [], submit, busy };
}

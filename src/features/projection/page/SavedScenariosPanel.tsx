/*
 * Lets the user store, load, update, rename and delete named sets of assumptions. The list lives
 * in a store, while the id of the chosen scenario lives in the projection's state; the panel joins
 * the two to find the selected scenario and to tell whether the form differs from it. Creating,
 * renaming and deleting go through one dialog at a time, held in local state. Loading and updating
 * run straight from the panel, and loading asks first when changes would be lost.
 */
import { CopyPlus, PencilLine, Save, Trash2, TriangleAlert } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { openConfirm } from "../../../core/requests/dialogs";
import { alertSaveFailure } from "../../../core/requests/saveFailure";
import { Button } from "../../../ui/Button";
import { Card, CardContent, CardHeader, CardTitle } from "../../../ui/Card";
import { ConfirmDialog } from "../../../ui/dialogs/ConfirmDialog";
import { PromptDialog } from "../../../ui/dialogs/PromptDialog";
import { IconButton } from "../../../ui/IconButton";
import { Select } from "../../../ui/Select";
import { useSubmitOnce } from "../../../ui/useSubmitOnce";
import { type ProjectionScenario, projectionScenariosStore } from "../scenariosStore";
import { isModified, scenarioFieldsOf } from "./state";
import type { Projection } from "./useProjection";

const TEXTS = "projection.scenarios";

/**
 * A rename or a deletion carries the scenario it was opened for, so the dialog keeps its target by
 * itself. A new save has none, and the union makes it impossible to read one there.
 */
type ScenarioDialog =
  { kind: "save-new" } | { kind: "rename" | "delete"; scenario: ProjectionScenario };

interface ScenarioDialogsProps {
  /**
   * With `null` all three dialogs are closed.
   */
  dialog: ScenarioDialog | null;
  projection: Projection;
  onClose: () => void;
}

/** Each closes once its change is saved: what was typed survives a failure. */
function ScenarioDialogs({ dialog, projection, onClose }: ScenarioDialogsProps) {
  const { t } = useTranslation();
  const { state, change } = projection;
  // Read without subscribing: the actions are all that is needed here, and a change of the list
  // need not render the dialogs again.
  const { createScenario, renameScenario, deleteScenario } = projectionScenariosStore.getState();
  // At most one of these two is defined. Each one opens its dialog, fills in its label and narrows
  // the type for the handlers below.
  const renamed = dialog?.kind === "rename" ? dialog.scenario : undefined;
  const deleted = dialog?.kind === "delete" ? dialog.scenario : undefined;
  const text = (name: string) => t(`projection.dialogs.${name}`);
  // An empty name gives the error text, and `undefined` means that the name is accepted.
  const validate = (name: string) => (name ? undefined : text("nameRequired"));
  // The three dialogs share this path, so closing and the handling of a failure are the same for a
  // creation, a renaming and a deletion.
  const { submit } = useSubmitOnce(async (save: () => Promise<void>) => {
    try {
      await save();
      // It has to stay behind the `await` and inside the `try`: a rejected save jumps over it,
      // which leaves the dialog open for another attempt.
      onClose();
    } catch (error) {
      await alertSaveFailure(error);
    }
  });
  return (
    <>
      <PromptDialog
        open={dialog?.kind === "save-new"}
        title={text("saveTitle")}
        description={text("saveDescription")}
        inputLabel={text("saveInputLabel")}
        placeholder={text("savePlaceholder")}
        submitLabel={text("saveSubmit")}
        validate={validate}
        onSubmit={(label) =>
          submit(async () => {
            // The typed label comes after the spread, so it wins over a field of the same name.
            // The id is known only once the creation has succeeded.
            const { id } = await createScenario({ ...scenarioFieldsOf(state), label });
            // This makes the new scenario the selected one. Without it the list would hold the
            // scenario while the form still pointed at the former one, or at none.
            change({ scenarioId: id });
          })
        }
        onCancel={onClose}
      />
      <PromptDialog
        open={renamed !== undefined}
        title={text("renameTitle")}
        inputLabel={text("renameInputLabel")}
        initialValue={renamed?.label ?? ""}
        submitLabel={text("renameSubmit")}
        validate={validate}
        onSubmit={(name) => renamed && submit(() => renameScenario(renamed.id, name))}
        onCancel={onClose}
      />
      <ConfirmDialog
        open={deleted !== undefined}
        tone="danger"
        title={text("deleteTitle")}
        message={t("projection.dialogs.deleteMessage", { label: deleted?.label ?? "" })}
        warning={text("deleteWarning")}
        confirmLabel={text("deleteConfirm")}
        onConfirm={() =>
          deleted &&
          submit(async () => {
            // The deletion goes first: if it fails, the line below is not reached and the scenario
            // stays selected. Once it succeeds, the form keeps its figures and only loses its link
            // to the scenario.
            await deleteScenario(deleted.id);
            change({ scenarioId: null });
          })
        }
        onCancel={onClose}
      />
    </>
  );
}

/** Sets of assumptions that the user keeps, to compare several futures. */
export function SavedScenariosPanel({ projection }: { projection: Projection }) {
  const { t } = useTranslation();
  const scenarios = useStore(projectionScenariosStore, (state) => state.scenarios);
  // This is undefined when nothing is chosen and also when the id is no longer in the list. The
  // select then falls back to its empty option, and a plain save button takes the place of the
  // four icons.
  const selected = scenarios.find(({ id }) => id === projection.state.scenarioId);
  // Three things hang on this: the question before another scenario is loaded, whether the update
  // button can be pressed, and the warning at the foot of the card.
  const isDirty = isModified(projection.state, selected);
  const [dialog, setDialog] = useState<ScenarioDialog | null>(null);
  const saveAsNew = () => setDialog({ kind: "save-new" });
  // The question is asked only when there are changes to lose, as `||` stops at a clean form. On
  // refusal nothing is loaded, and since the select takes its value from the state, the former
  // choice remains.
  const choose = async (id: string) => {
    const isSure =
      !isDirty ||
      (await openConfirm({
        title: t("projection.dialogs.discardTitle"),
        message: t("projection.dialogs.discardMessage"),
        confirmLabel: t("projection.dialogs.discardConfirm"),
        tone: "danger",
      }));
    // The option for a new scenario has an empty string as its value, which becomes `null` here,
    // meaning no scenario.
    if (isSure) projection.loadScenarioIntoForm(id || null);
  };
  // Overwrites the stored assumptions with those of the form. No dialog is open at this point, so
  // the failure is caught here, and the caller can drop the promise.
  const update = ({ id }: ProjectionScenario) =>
    projectionScenariosStore
      .getState()
      .updateScenario(id, scenarioFieldsOf(projection.state))
      .catch(alertSaveFailure);

  return (
    <Card>
      <CardHeader>
        <CardTitle>{t("projection.sections.savedScenarios")}</CardTitle>
      </CardHeader>
      <CardContent className="space-y-3">
        {scenarios.length === 0 ? (
          <>
            <p className="text-sm text-muted">
              {t(`${TEXTS}.emptyPrefix`)} <b>{t(`${TEXTS}.assumptions`)}</b>{" "}
              {t(`${TEXTS}.emptyMiddle`)} <b>{t(`${TEXTS}.initialCapital`)}</b>
              {t(`${TEXTS}.emptySuffix`)}
            </p>
            <Button onClick={saveAsNew}>
              <Save aria-hidden size={16} />
              {t(`${TEXTS}.saveThisConfig`)}
            </Button>
          </>
        ) : (
          <div className="flex flex-wrap items-center gap-2">
            <span aria-hidden className="text-sm text-muted max-sm:w-full">
              {t(`${TEXTS}.loadLabel`)}
            </span>
            <Select
              className="min-w-0 flex-1 basis-52"
              aria-label={t(`${TEXTS}.select`)}
              value={selected?.id ?? ""}
              onChange={({ target }) => void choose(target.value)}
            >
              <option value="">{t(`${TEXTS}.newOption`)}</option>
              {scenarios.map(({ id, label }) => (
                <option key={id} value={id}>
                  {label}
                </option>
              ))}
            </Select>
            {selected ? (
              <>
                <IconButton
                  label={t(`${TEXTS}.update`)}
                  title={
                    isDirty
                      ? t(`${TEXTS}.updateTitle`, { label: selected.label })
                      : t(`${TEXTS}.nothingToSave`)
                  }
                  disabled={!isDirty}
                  onClick={() => void update(selected)}
                >
                  <Save aria-hidden size={18} />
                </IconButton>
                <IconButton
                  label={t(`${TEXTS}.saveAsNew`)}
                  title={t(`${TEXTS}.saveAsNewTitle`)}
                  onClick={saveAsNew}
                >
                  <CopyPlus aria-hidden size={18} />
                </IconButton>
                <IconButton
                  label={t(`${TEXTS}.rename`)}
                  title={t(`${TEXTS}.renameTitle`)}
                  onClick={() => setDialog({ kind: "rename", scenario: selected })}
                >
                  <PencilLine aria-hidden size={18} />
                </IconButton>
                <IconButton
                  label={t(`${TEXTS}.delete`)}
                  title={t(`${TEXTS}.deleteTitle`)}
                  className="text-loss"
                  onClick={() => setDialog({ kind: "delete", scenario: selected })}
                >
                  <Trash2 aria-hidden size={18} />
                </IconButton>
              </>
            ) : (
              <Button
                aria-label={t(`${TEXTS}.saveConfig`)}
                title={t(`${TEXTS}.saveAsNewTitle`)}
                onClick={saveAsNew}
              >
                <Save aria-hidden size={16} />
                {t(`${TEXTS}.save`)}
              </Button>
            )}
          </div>
        )}
        {isDirty && (
          <p className="text-sm text-warning">
            <TriangleAlert aria-hidden size={14} className="mr-1.5 inline-block" />
            {t(`${TEXTS}.unsavedChanges`)}
          </p>
        )}
      </CardContent>
      <ScenarioDialogs dialog={dialog} projection={projection} onClose={() => setDialog(null)} />
    </Card>
  );
}

import { CopyPlus, PencilLine, Save, Trash2, TriangleAlert } from "lucide-react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { openConfirm, openPrompt } from "../../../core/requests/dialogs";
import { alertSaveFailure } from "../../../core/requests/saveFailure";
import { Button } from "../../../ui/Button";
import { Card, CardContent, CardHeader, CardTitle } from "../../../ui/Card";
import { IconButton } from "../../../ui/IconButton";
import { Select } from "../../../ui/Select";
import { type ProjectionScenario, projectionScenariosStore } from "../scenariosStore";
import { isModified, scenarioFieldsOf } from "./state";
import type { Projection } from "./useProjection";

const TEXTS = "projection.scenarios";

/** The scenario store's actions, asked for with the dialogs that each needs. */
function useScenarioActions({ state, change, loadScenarioIntoForm }: Projection, isDirty: boolean) {
  const { t } = useTranslation();
  const { createScenario, updateScenario, renameScenario, deleteScenario } =
    projectionScenariosStore.getState();
  const dialog = (name: string, values?: Record<string, string>) =>
    t(`projection.dialogs.${name}`, values ?? {});
  const validate = (text: string) => (text.trim() === "" ? dialog("nameRequired") : undefined);

  return {
    choose: async (id: string) => {
      const isSure =
        !isDirty ||
        (await openConfirm({
          title: dialog("discardTitle"),
          message: dialog("discardMessage"),
          confirmLabel: dialog("discardConfirm"),
          tone: "danger",
        }));
      if (isSure) loadScenarioIntoForm(id || null);
    },
    saveAsNew: async () => {
      const label = await openPrompt({
        title: dialog("saveTitle"),
        description: dialog("saveDescription"),
        inputLabel: dialog("saveInputLabel"),
        placeholder: dialog("savePlaceholder"),
        submitLabel: dialog("saveSubmit"),
        validate,
      });
      if (!label) return;
      const { id } = await createScenario({ ...scenarioFieldsOf(state), label });
      change({ scenarioId: id });
    },
    update: ({ id }: ProjectionScenario) => updateScenario(id, scenarioFieldsOf(state)),
    rename: async ({ id, label }: ProjectionScenario) => {
      const name = await openPrompt({
        title: dialog("renameTitle"),
        inputLabel: dialog("renameInputLabel"),
        initialValue: label,
        submitLabel: dialog("renameSubmit"),
        validate,
      });
      if (name) await renameScenario(id, name);
    },
    remove: async ({ id, label }: ProjectionScenario) => {
      const isSure = await openConfirm({
        title: dialog("deleteTitle"),
        message: dialog("deleteMessage", { label }),
        warning: dialog("deleteWarning"),
        confirmLabel: dialog("deleteConfirm"),
        tone: "danger",
      });
      if (!isSure) return;
      await deleteScenario(id);
      change({ scenarioId: null });
    },
  };
}

/** Sets of assumptions that the user keeps, to compare several futures. */
export function SavedScenariosPanel({ projection }: { projection: Projection }) {
  const { t } = useTranslation();
  const scenarios = useStore(projectionScenariosStore, (state) => state.scenarios);
  const selected = scenarios.find(({ id }) => id === projection.state.scenarioId);
  const isDirty = isModified(projection.state, selected);
  const actions = useScenarioActions(projection, isDirty);
  const run = (action: Promise<void>) => void action.catch(alertSaveFailure);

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
            <Button onClick={() => run(actions.saveAsNew())}>
              <Save aria-hidden size={16} />
              {t(`${TEXTS}.saveThisConfig`)}
            </Button>
          </>
        ) : (
          <div className="flex flex-wrap items-center gap-2">
            <Select
              className="min-w-0 flex-1 basis-52"
              aria-label={t(`${TEXTS}.select`)}
              value={selected?.id ?? ""}
              onChange={({ target }) => run(actions.choose(target.value))}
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
                  onClick={() => run(actions.update(selected))}
                >
                  <Save aria-hidden size={18} />
                </IconButton>
                <IconButton
                  label={t(`${TEXTS}.saveAsNew`)}
                  title={t(`${TEXTS}.saveAsNewTitle`)}
                  onClick={() => run(actions.saveAsNew())}
                >
                  <CopyPlus aria-hidden size={18} />
                </IconButton>
                <IconButton
                  label={t(`${TEXTS}.rename`)}
                  title={t(`${TEXTS}.renameTitle`)}
                  onClick={() => run(actions.rename(selected))}
                >
                  <PencilLine aria-hidden size={18} />
                </IconButton>
                <IconButton
                  label={t(`${TEXTS}.delete`)}
                  title={t(`${TEXTS}.deleteTitle`)}
                  className="text-loss"
                  onClick={() => run(actions.remove(selected))}
                >
                  <Trash2 aria-hidden size={18} />
                </IconButton>
              </>
            ) : (
              <Button
                aria-label={t(`${TEXTS}.saveConfig`)}
                title={t(`${TEXTS}.saveAsNewTitle`)}
                onClick={() => run(actions.saveAsNew())}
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
    </Card>
  );
}

/*
 * Lists the holders of a household with their account counts, lets one of them or the whole
 * household be chosen as the filter, and adds, renames and removes holders. The panel keeps the
 * open dialog as local state: its own button and the list set it, the dialogs read it and clear
 * it. Holders, accounts and the active filter come from the portfolio store, and changes go
 * through the actions of that store, so the parts redraw from there and not from values passed
 * down.
 */
import { ChevronDown, ChevronRight, Pencil, Plus, Trash2, Users } from "lucide-react";
import { useState } from "react";
import { useTranslation } from "react-i18next";
import { useStore } from "zustand";
import { ALL_TITULAIRES, DEFAULT_TITULAIRE_ID, type Titulaire } from "../../core/accounts/records";
import {
  accountsOfOwner,
  isHolderNameTaken,
  titulaireDisplayName,
} from "../../core/accounts/rules";
import { mergeClassNames } from "../../core/format/classNames";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { openAlert } from "../../core/requests/dialogs";
import { alertSaveFailure } from "../../core/requests/saveFailure";
import { Badge } from "../../ui/Badge";
import { Button } from "../../ui/Button";
import { Card } from "../../ui/Card";
import { DisabledReason } from "../../ui/DisabledReason";
import { ConfirmDialog } from "../../ui/dialogs/ConfirmDialog";
import { PromptDialog } from "../../ui/dialogs/PromptDialog";
import { IconButton } from "../../ui/IconButton";

/**
 * Renaming and removing carry their holder along, so neither can be opened without saying whom it
 * is for. The record is the one the row showed when its button was pressed.
 */
type PanelDialog = { kind: "add" } | { kind: "rename" | "remove"; titulaire: Titulaire };

/** The people of the household: whose accounts are shown, and who they are. */
export function TitulairesPanel() {
  const { t } = useTranslation();
  const titulaires = useStore(portfolioStore, (state) => state.titulaires);
  // Counts only while there is a single holder, since two or more keep the list open and turn the
  // heading into plain text. The value outlives that phase: a list unfolded before a second holder
  // came is still unfolded when one is left.
  const [isUnfolded, setIsUnfolded] = useState(false);
  // Null means that no dialog is open. One field for the three kinds keeps two of them from being
  // open at once.
  const [dialog, setDialog] = useState<PanelDialog | null>(null);

  const isShared = titulaires.length > 1;
  const Chevron = isUnfolded ? ChevronDown : ChevronRight;
  const title = (
    <>
      <Users aria-hidden size={18} className="shrink-0 text-muted" />
      <span>
        {t("dialogs.titulaires.headerTitle")}{" "}
        <span className="font-normal text-muted">({titulaires.length})</span>
      </span>
    </>
  );

  return (
    <Card>
      <div className="flex items-center gap-2 py-1 pr-2 pl-4">
        <h2 className="min-w-0 flex-1 text-base font-semibold">
          {isShared ? (
            <span className="flex items-center gap-2">{title}</span>
          ) : (
            <button
              type="button"
              aria-expanded={isUnfolded}
              title={t(`dialogs.titulaires.${isUnfolded ? "collapseAria" : "expandAria"}`)}
              onClick={() => setIsUnfolded(!isUnfolded)}
              className="flex min-h-11 w-full items-center gap-2 text-left"
            >
              <Chevron aria-hidden size={16} className="shrink-0 text-muted" />
              {title}
            </button>
          )}
        </h2>
        <Button
          variant="ghost"
          size="sm"
          title={t("dialogs.titulaires.addAria")}
          aria-label={t("dialogs.titulaires.addAria")}
          onClick={() => setDialog({ kind: "add" })}
        >
          <Plus aria-hidden size={16} />
          <span className="max-sm:hidden">{t("dialogs.titulaires.addShort")}</span>
        </Button>
      </div>
      {(isShared || isUnfolded) && <TitulaireList onOpen={setDialog} />}
      <PanelDialogs dialog={dialog} onClose={() => setDialog(null)} />
    </Card>
  );
}

/**
 * The first row stands for the whole household and the others for one holder each. A press on a
 * row sets the filter in the store, while the pencil and the bin only report to the panel which
 * dialog to open.
 */
function TitulaireList({ onOpen }: { onOpen: (dialog: PanelDialog) => void }) {
  const { t } = useTranslation();
  const titulaires = useStore(portfolioStore, (state) => state.titulaires);
  const accounts = useStore(portfolioStore, (state) => state.accounts);
  const activeId = useStore(portfolioStore, (state) => state.activeTitulaireId);
  // Taken without a subscription, because the action is called but not drawn. The values above are
  // subscribed to, as the rows must follow them.
  const { setActiveTitulaire } = portfolioStore.getState();

  // The household row passes ALL_TITULAIRES as its id, so one comparison marks both it and the
  // rows of the holders.
  const rowClass = (id: string) =>
    mergeClassNames(
      "flex flex-wrap items-center gap-x-1 rounded-lg",
      id === activeId ? "bg-brand-tint text-brand" : "hover:bg-raised",
    );
  const choiceClass =
    "flex min-h-11 min-w-0 flex-1 flex-wrap items-center gap-x-2 px-3 py-1 text-left";
  return (
    <div className="border-t border-border p-2">
      <ul>
        <li className={rowClass(ALL_TITULAIRES)}>
          <button
            type="button"
            aria-pressed={activeId === ALL_TITULAIRES}
            onClick={() => setActiveTitulaire(ALL_TITULAIRES)}
            className={choiceClass}
          >
            {t("dialogs.titulaires.allHousehold")}
          </button>
        </li>
        {titulaires.map((titulaire) => {
          const name = titulaireDisplayName(titulaire);
          // Shown in the row and also decisive for the removal below: any number above 0 locks the
          // bin.
          const count = accountsOfOwner(accounts, titulaires, titulaire.id).length;
          const isDefault = titulaire.id === DEFAULT_TITULAIRE_ID;
          // The default holder is tested first, so he gets "default" whatever he owns. For another
          // holder, 2 accounts give "hasAccounts" and 0 give "enabled". The word both locks the
          // button and ends the translation key of its tooltip, so a further case needs a text of
          // its own. Only "hasAccounts" also spells out its reason below the row, tied to the
          // button by the id "kept-" plus the holder's id.
          const removal = isDefault ? "default" : count > 0 ? "hasAccounts" : "enabled";
          return (
            <li key={titulaire.id} className={rowClass(titulaire.id)}>
              <button
                type="button"
                aria-pressed={titulaire.id === activeId}
                title={t("dialogs.titulaires.filterByOwner", { name })}
                onClick={() => setActiveTitulaire(titulaire.id)}
                className={choiceClass}
              >
                <span className="min-w-0 truncate font-medium">{name}</span>
                {isDefault && <Badge>{t("dialogs.titulaires.defaultBadge")}</Badge>}
                <span className="text-sm text-muted">
                  {t("dialogs.titulaires.accountCount", { count })}
                </span>
              </button>
              <IconButton
                label={t("dialogs.titulaires.renameAria.full", { name })}
                title={t("dialogs.titulaires.renameAria.short")}
                onClick={() => onOpen({ kind: "rename", titulaire })}
              >
                <Pencil aria-hidden size={16} />
              </IconButton>
              <IconButton
                label={t("dialogs.titulaires.deleteAria", { name })}
                title={t(`dialogs.titulaires.deleteDisabled.${removal}`)}
                disabled={removal !== "enabled"}
                aria-describedby={removal === "hasAccounts" ? `kept-${titulaire.id}` : undefined}
                onClick={() => onOpen({ kind: "remove", titulaire })}
              >
                <Trash2 aria-hidden size={16} />
              </IconButton>
              {removal === "hasAccounts" && (
                <div className="basis-full px-3 pb-1 text-right">
                  <DisabledReason id={`kept-${titulaire.id}`}>
                    {t("dialogs.titulaires.deleteDisabled.hasAccounts")}
                  </DisabledReason>
                </div>
              )}
            </li>
          );
        })}
      </ul>
      <p className="px-3 pt-2 pb-1 text-sm text-muted">{t("dialogs.titulaires.footerHint")}</p>
    </div>
  );
}

interface PanelDialogsProps {
  dialog: PanelDialog | null;
  onClose: () => void;
}

/**
 * The three dialogs are rendered at all times and opened through their open flag, at most one at a
 * time, as the kind of the dialog state decides. Each hands its confirmed action to run.
 */
function PanelDialogs({ dialog, onClose }: PanelDialogsProps) {
  const { t } = useTranslation();
  const titulaires = useStore(portfolioStore, (state) => state.titulaires);
  // Undefined unless a rename is under way. It opens the prompt, fills in the current name and
  // gives validate the id of the holder concerned.
  const renamed = dialog?.kind === "rename" ? dialog.titulaire : undefined;
  // Does the same for the confirmation of a removal.
  const removed = dialog?.kind === "remove" ? dialog.titulaire : undefined;

  // Returns the text of the error, or undefined when the name can be used. Both prompts share it:
  // during an addition renamed is undefined, so the check for duplicates gets no holder's id.
  const validate = (name: string) => {
    if (!name) return t("dialogs.titulaires.errorEmpty");
    return isHolderNameTaken(name, titulaires, renamed?.id)
      ? t("dialogs.titulaires.errorDuplicate", { name })
      : undefined;
  };
  // Every confirmed change passes through here. The dialog closes before the action has finished,
  // so a failure cannot be shown inside it: a rejected promise goes to alertSaveFailure instead.
  const run = async (action: () => Promise<unknown>) => {
    // Clears the dialog state, yet the action still has its holder, because its closure keeps the
    // record from the render in which the user confirmed.
    onClose();
    await action().catch(alertSaveFailure);
  };
  // A removal can fail in two ways. A refusal arrives as a result whose ok is false, and its error
  // is shown here; a rejected promise is not caught here and passes on to run.
  const remove = async ({ id }: Titulaire) => {
    const result = await portfolioStore.getState().deleteTitulaire(id);
    if (result.ok) return;
    // By now run has closed the confirmation, so the alert takes its place and does not lie on top
    // of it.
    await openAlert({
      title: t("dialogs.titulaires.deleteDialog.title"),
      message: result.error,
    });
  };

  return (
    <>
      <PromptDialog
        open={dialog?.kind === "add"}
        title={t("dialogs.titulaires.addDialog.title")}
        description={t("dialogs.titulaires.addDialog.description")}
        inputLabel={t("dialogs.titulaires.addDialog.inputLabel")}
        placeholder={t("dialogs.titulaires.addDialog.placeholder")}
        submitLabel={t("dialogs.titulaires.addDialog.submit")}
        validate={validate}
        onSubmit={(name) => run(() => portfolioStore.getState().addTitulaire(name))}
        onCancel={onClose}
      />
      <PromptDialog
        open={renamed !== undefined}
        title={t("dialogs.titulaires.renameDialog.title")}
        inputLabel={t("dialogs.titulaires.renameDialog.inputLabel")}
        initialValue={renamed ? titulaireDisplayName(renamed) : ""}
        submitLabel={t("dialogs.titulaires.renameDialog.submit")}
        validate={validate}
        onSubmit={(name) =>
          renamed && run(() => portfolioStore.getState().renameTitulaire(renamed.id, name))
        }
        onCancel={onClose}
      />
      <ConfirmDialog
        open={removed !== undefined}
        tone="danger"
        title={t("dialogs.titulaires.deleteDialog.title")}
        message={t("dialogs.titulaires.deleteDialog.message", {
          name: removed ? titulaireDisplayName(removed) : "",
        })}
        confirmLabel={t("dialogs.titulaires.deleteDialog.confirm")}
        onConfirm={() => removed && run(() => remove(removed))}
        onCancel={onClose}
      />
    </>
  );
}

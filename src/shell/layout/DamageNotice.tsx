/*
 * Warns above the page when stored data couldn't be used, and offers a way out for each case. The
 * damage store tells three things: documents that couldn't be opened, counts of unusable records,
 * and copies kept of damaged documents. A document that can't be opened can be tried again or put
 * aside; a copy can be saved to a file and then removed. The buttons act on storage, and the
 * notice follows what the store says afterwards.
 */
import { X } from "lucide-react";
import { useEffect, useState } from "react";
import { useTranslation } from "react-i18next";
import { Link, useLocation } from "react-router";
import { useStore } from "zustand";
import { saveFile } from "../../core/files/saveFile";
import { messageOf } from "../../core/format/messageOf";
import { portfolioStore } from "../../core/portfolio/portfolioStore";
import { damageStore, documentOfCopy, removeCopy } from "../../core/storage/damage";
import type { DataKey, StorageKey } from "../../core/storage/keys";
import { storage } from "../../core/storage/storage";
import { IconButton } from "../../ui/IconButton";
import { Notice } from "../../ui/Notice";
import { postNotice } from "../../ui/NoticeLine";
import { useSubmitOnce } from "../../ui/useSubmitOnce";

/** Nothing on them comes from the user's documents. */
const PAGES_WITHOUT_FIGURES = ["/marches", "/aide"];

/** Figures made without a part of the data look like any others: this says so above them. */
export function DamageNotice() {
  const { t } = useTranslation();
  const { unusable, copies, unopened } = useStore(damageStore);
  const missing = Object.keys(unopened) as StorageKey[];
  // Called before any early return, so attempts go on even on pages where the notice isn't drawn.
  useNewAttempts(missing.length > 0);
  const isDemoMode = useStore(portfolioStore, (state) => state.isDemoMode);
  const { pathname } = useLocation();
  // Held in this component alone: the notice is back after a reload.
  const [isHidden, setIsHidden] = useState(false);
  // A document may be listed with a count of zero, which is no damage.
  const damaged = Object.entries(unusable).filter(([, count]) => count > 0);
  if (PAGES_WITHOUT_FIGURES.includes(pathname)) return null;
  // Pages may be missing altogether: that can't be hidden.
  if (missing.length === 0) {
    // In the demonstration, lost records and copies go unmentioned, as does whatever was hidden,
    // but a missing document still shows.
    if (isHidden || isDemoMode || (damaged.length === 0 && copies.length === 0)) return null;
  }

  // Two unusable records in one document and one in another make 3, told in one sentence with both
  // names.
  const count = damaged.reduce((sum, [, records]) => sum + records, 0);
  const documents = damaged.map(([key]) => t(`damagedData.documents.${key as DataKey}`)).join(", ");
  return (
    <Notice tone="warning" className="relative mb-6 pr-12" title={t("damagedData.title")}>
      {missing.map((key) => (
        <Missing key={key} document={key} />
      ))}
      {missing.length > 0 && <p>{t("damagedData.incomplete")}</p>}
      {count > 0 && <p>{t("damagedData.unusable", { count, documents })}</p>}
      {copies.map((name) => (
        <KeptCopy key={name} name={name} />
      ))}
      <Link to="/parametres?tab=data" className="underline">
        {t("damagedData.openBackups")}
      </Link>
      {missing.length === 0 && (
        <IconButton
          label={t("damagedData.hide")}
          className="absolute top-1 right-1"
          onClick={() => setIsHidden(true)}
        >
          <X aria-hidden size={16} />
        </IconButton>
      )}
    </Notice>
  );
}

const NEW_ATTEMPT_MS = 10_000;

/** The desktop's relay may only be starting, and another window may repair what is damaged. */
function useNewAttempts(isMissing: boolean): void {
  // Depends on a yes or no rather than on the list, so the timer isn't restarted when one of
  // several documents opens. It stops when none is missing or the layout goes.
  useEffect(() => {
    if (!isMissing) return;
    const timer = setInterval(() => void storage.tryUnopened(), NEW_ATTEMPT_MS);
    return () => clearInterval(timer);
  }, [isMissing]);
}

function Missing({ document: key }: { document: StorageKey }) {
  const { t } = useTranslation();
  // Tells damage from a document that is merely out of reach, which decides both the sentence and
  // what the button does.
  const isDamaged = useStore(damageStore, ({ unopened }) => unopened[key] === "damaged");
  const { submit, busy } = useSubmitOnce(async () => {
    await storage.tryUnopened();
    // Another window may have repaired it since.
    const isStillDamaged = damageStore.getState().unopened[key] === "damaged";
    // Two conditions guard the step that puts a document aside. The first is what the button said
    // when pressed: a press on "retry" that discovers damage stops here, and the user is shown the
    // other button first. The second is the state after the new attempt.
    if (!isDamaged || !isStillDamaged) return;
    await storage.putAside(key).catch((error) => postNotice(messageOf(error), 6000));
  });
  const document = t(`damagedData.documents.${key}`);
  return (
    <p>
      {t(`damagedData.${isDamaged ? "damaged" : "outOfReach"}`, { document, reason: "" })}{" "}
      <button type="button" className="underline" disabled={busy} onClick={submit}>
        {t(`damagedData.${isDamaged ? "putAside" : "retry"}`)}
      </button>
    </p>
  );
}

function KeptCopy({ name }: { name: string }) {
  const { t } = useTranslation();
  // Removal is offered once a save has gone through, so that the copy isn't dropped before it was
  // written elsewhere. The flag is lost with the component, and the copy must then be saved again
  // first.
  const [isSaved, setIsSaved] = useState(false);
  const key = documentOfCopy(name);
  const { submit: save, busy } = useSubmitOnce(async () => {
    try {
      // A failure to read or to save skips the next line, so the button for removal stays away and
      // the error is posted.
      await saveFile(await storage.readCopy(name), `kvn-${key}-illisible.json`);
      setIsSaved(true);
    } catch (error) {
      postNotice(messageOf(error), 6000);
    }
  });
  return (
    <p>
      {t("damagedData.copy", { document: t(`damagedData.documents.${key}`) })}{" "}
      <button type="button" className="-my-0.5 py-0.5 underline" disabled={busy} onClick={save}>
        {t("damagedData.saveCopy")}
      </button>
      {isSaved && (
        <>
          {" · "}
          <button
            type="button"
            className="-my-0.5 py-0.5 underline"
            onClick={() => removeCopy(name)}
          >
            {t("damagedData.removeCopy")}
          </button>
        </>
      )}
    </p>
  );
}

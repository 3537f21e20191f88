import { useEffect, useLayoutEffect, useRef } from "react";
import { useLocation, useNavigationType } from "react-router";
import { newId } from "../../core/format/newId";

/*
 * Back closes the open dialog instead of leaving the page under it. For that the browser's history
 * gets one entry more as soon as a dialog is open: a second one of the same page. It stays when the
 * dialog is closed otherwise, since going back then would race with the link that closed it, and
 * Back steps over it.
 */

interface OpenDialog {
  close: () => void;
  /** The address of the page over which it was opened. */
  page: string;
}

/** The topmost one last. */
const openDialogs: OpenDialog[] = [];

interface Entry {
  page: string;
  /** Shared by the page and the dialogs over it. An address typed again is another visit. */
  visit: string | undefined;
  isForDialogs: boolean;
}

function currentEntry(): Entry {
  const { visit, isForDialogs = false } = window.history.state ?? {};
  return { page: window.location.hash, visit, isForDialogs };
}

let lastEntry = currentEntry();

/** An open dialog is closed by Back, and by any way to another page. */
export function useClosedByLeaving(isOpen: boolean, close: () => void): void {
  const latestClose = useRef(close);
  useLayoutEffect(() => {
    latestClose.current = close;
  });
  useLayoutEffect(() => {
    if (!isOpen) return;
    const dialog = { close: () => latestClose.current(), page: window.location.hash };
    openDialogs.push(dialog);
    // The page may be about to replace the address that asked for the dialog.
    const timer = setTimeout(addEntry);
    return () => {
      clearTimeout(timer);
      openDialogs.splice(openDialogs.indexOf(dialog), 1);
    };
  }, [isOpen]);
}

function addEntry(): void {
  if (currentEntry().isForDialogs) return;
  const state = { ...window.history.state, visit: newId("visit") };
  window.history.replaceState(state, "");
  window.history.pushState({ ...state, isForDialogs: true }, "");
  lastEntry = currentEntry();
}

/** Makes the dialogs follow the router. For the frame of the application. */
export function useDialogHistory(): void {
  const location = useLocation();
  const navigationType = useNavigationType();
  // biome-ignore lint/correctness/useExhaustiveDependencies: at each step of the router
  useEffect(() => {
    lastEntry = currentEntry();
    // A page that only corrects its own address keeps its dialogs.
    if (navigationType === "REPLACE") return;
    const left = openDialogs.filter(({ page }) => page !== window.location.hash);
    for (const dialog of left.toReversed()) dialog.close();
  }, [location, navigationType]);
}

function followHistory(event: PopStateEvent): void {
  const left = lastEntry;
  lastEntry = currentEntry();
  const { page, visit, isForDialogs } = lastEntry;
  const isSameVisit = visit !== undefined && visit === left.visit && page === left.page;
  if (!isSameVisit || isForDialogs === left.isForDialogs) return;
  event.stopImmediatePropagation();
  const topmost = openDialogs.at(-1);
  if (!topmost) {
    window.history.go(isForDialogs ? 1 : -1);
  } else if (!isForDialogs) {
    topmost.close();
    // Another one lies under it, or it may not be closed now.
    setTimeout(() => openDialogs.length > 0 && window.history.forward());
  }
}

// Listeners are called in the order of their coming, and ours must be the first: for the router
// nothing happens between two entries of one page.
window.addEventListener("popstate", followHistory);

export const FOCUSABLE =
  "a[href], button:not(:disabled), input:not([type=hidden], :disabled), select:not(:disabled), textarea:not(:disabled), [tabindex='0']";

/** Where the focus stood when a dialog was opened. */
interface FocusPlace {
  /** The element itself, then what was near it, the nearest first. */
  elements: readonly HTMLElement[];
  /** What it stood in, from the inside. */
  parents: readonly HTMLElement[];
  /** The same for the dialog in which it stood. */
  under: FocusPlace | undefined;
}

/** A tab opens as soon as it has the focus: those that aren't chosen don't count. */
function focusablesIn(room: Element): HTMLElement[] {
  return [...room.querySelectorAll<HTMLElement>(FOCUSABLE)].filter(
    (element) => !element.matches("[role=tab][aria-selected=false]"),
  );
}

/** By the content of each dialog. */
const placesUnder = new WeakMap<Element, FocusPlace>();

export function focusPlace(): FocusPlace {
  const focused = document.activeElement;
  if (!(focused instanceof HTMLElement)) return { elements: [], parents: [], under: undefined };
  const dialog = focused.closest<HTMLElement>("[role=dialog], [role=alertdialog]");
  const room = dialog ?? focused.closest("main") ?? focused;
  const parents: HTMLElement[] = [];
  for (let parent = focused.parentElement; parent && parent !== room; ) {
    parents.push(parent);
    parent = parent.parentElement;
  }
  const around = focusablesIn(room);
  // A button that waits for the dialog's answer may be disabled, and then isn't among them.
  const at = around.filter(
    (element) => focused.compareDocumentPosition(element) & Node.DOCUMENT_POSITION_PRECEDING,
  ).length;
  const near = around
    .map((element, index) => ({ element, distance: Math.abs(index - at) }))
    .sort((a, b) => a.distance - b.distance);
  return {
    elements: [focused, ...near.map(({ element }) => element)],
    parents,
    under: dialog ? placesUnder.get(dialog) : undefined,
  };
}

/** A dialog that opens over this one can then lead back to the page below both. */
export function notePlaceUnder(dialog: Element, place: FocusPlace): void {
  placesUnder.set(dialog, place);
}

let stopWatching = () => {};

/**
 * Gives the focus back to where it stood or, when that is gone, to the nearest thing that is
 * left. What is deleted may still be there: until the user does something, or goes back to another
 * page, its place is kept.
 */
export function returnFocus(place: FocusPlace): void {
  stopWatching();
  if (isHeldByDialogBeside(place)) return;
  focusWhatIsLeft(place);
  const observer = new MutationObserver(() => {
    if (document.activeElement === document.body) focusWhatIsLeft(place);
  });
  observer.observe(document.body, { childList: true, subtree: true });
  const acts = ["keydown", "pointerdown", "popstate"] as const;
  stopWatching = () => {
    observer.disconnect();
    for (const act of acts) window.removeEventListener(act, stopWatching, true);
  };
  for (const act of acts) window.addEventListener(act, stopWatching, true);
}

/** A next step has taken the dialog's place: it would only take the focus back at once. */
function isHeldByDialogBeside({ elements }: FocusPlace): boolean {
  const dialog = document.activeElement?.closest("[role=dialog], [role=alertdialog]");
  return (
    !!dialog && placesUnder.has(dialog) && !elements.some((element) => dialog.contains(element))
  );
}

/** Where nothing is left of what stood around it, something new has taken its place. */
function successorsOf({ elements, parents }: FocusPlace): readonly HTMLElement[] {
  if (elements[0]?.isConnected) return [];
  const parent = parents.find((each) => each.isConnected && each.querySelector(FOCUSABLE));
  if (!parent || elements.some((element) => parent.contains(element))) return [];
  return focusablesIn(parent);
}

function focusWhatIsLeft(place: FocusPlace): void {
  for (let from: FocusPlace | undefined = place; from; from = from.under) {
    for (const element of [...successorsOf(from), ...from.elements]) {
      if (!element.isConnected || element === document.body) continue;
      element.focus();
      if (document.activeElement === element) return;
    }
  }
}

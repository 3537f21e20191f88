import { useLayoutEffect, useState } from "react";

/**
 * The element that holds the application and all that floats above it. The lock
 * screen stands beside it and makes it inert, so nothing may portal elsewhere.
 */
export function appContainer(): HTMLElement {
  return document.getElementById("kvn-app") ?? document.body; // a test renders a part alone
}

/** For portals: while the page is first drawn the container isn't in the document yet. */
export function useAppContainer(): HTMLElement | undefined {
  const [container, setContainer] = useState<HTMLElement>();
  useLayoutEffect(() => setContainer(appContainer()), []);
  return container;
}

/** What covers what. Inside a layer the later one lies on top. */
export const LAYERS = {
  pageDialog: "z-40",
  floating: "z-50",
  hostDialog: "z-60",
  toast: "z-70",
} as const;

import { useLayoutEffect, useState } from "react";

/**
 * The element that holds the application and all that floats above it. The lock
 * screen stands beside it and makes it inert, so nothing may portal elsewhere.
 */
function appContainer(): HTMLElement {
  return document.getElementById("kvn-app") ?? document.body; // a test renders a part alone
}

/**
 * For portals. While the page is first drawn the container isn't in the document yet; later it must be
 * right at once, since a portal that moves draws all its content anew and loses the focus.
 */
export function useAppContainer(): HTMLElement {
  const [container, setContainer] = useState(appContainer);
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

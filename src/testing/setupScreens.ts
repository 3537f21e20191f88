import "@testing-library/jest-dom/vitest";
import { cleanup, configure } from "@testing-library/react";
import { afterEach } from "vitest";
import { startTranslator } from "../i18n/i18n";

await startTranslator("fr");

// jsdom lays nothing out; menus and popovers ask for this all the same.
globalThis.ResizeObserver ??= class {
  observe() {}
  unobserve() {}
  disconnect() {}
};

// A part that is loaded when it is first needed may take a while on a busy machine.
configure({ asyncUtilTimeout: 10_000 });

afterEach(cleanup);

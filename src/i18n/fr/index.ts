import { byNamespace } from "../namespaces";

/** Every French interface text, by namespace. */
export const messagesFr = byNamespace(
  import.meta.glob<string>("./*.json", { eager: true, import: "default", query: "?raw" }),
);

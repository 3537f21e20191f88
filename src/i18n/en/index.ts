import { byNamespace } from "../namespaces";

/** Every English interface text, by namespace. */
export const messagesEn = byNamespace(
  import.meta.glob<string>("./*.json", { eager: true, import: "default", query: "?raw" }),
);

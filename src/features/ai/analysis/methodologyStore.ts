/*
 * Keeps the user's instruction texts in one stored document, a flat map from key to text. Sector
 * texts lie under a sector and a methodology joined by "::", the thematic text under a reserved
 * key. The actions come down to put, remove and find on that map, and reading the document renames
 * keys that name no methodology.
 */
import { createDocumentStore } from "../../../core/storage/documentStore";
import { isRecord } from "../../../core/storage/storedValues";

const THEMATIC_KEY = "__thematic__";
const DEFAULT_METHODOLOGY = "equilibre";

/**
 * ("tech", "equilibre") gives "tech::equilibre". The read step tells new keys from old ones by the
 * "::", so another separator here would make it rename every key again.
 */
export function methodologyKey(sectorId: string, methodology: string): string {
  return `${sectorId}::${methodology}`;
}

interface MethodologyActions {
  setSectorCustom: (sectorId: string, methodology: string, text: string) => Promise<void>;
  clearSectorCustom: (sectorId: string, methodology: string) => Promise<void>;
  hasSectorCustom: (sectorId: string, methodology: string) => boolean;
  getSectorCustom: (sectorId: string, methodology: string) => string | undefined;
  setThematicCustom: (text: string) => Promise<void>;
  clearThematicCustom: () => Promise<void>;
  hasThematicCustom: () => boolean;
  getThematicCustom: () => string | undefined;
}

/** The user's own instructions for the analyses, by sector and methodology. */
export const methodologyStore = createDocumentStore<
  { customByKey: Record<string, string> },
  MethodologyActions
>({
  key: "custom_methodologies",
  name: "methodologyStore",
  empty: () => ({ customByKey: {} }),
  read: (stored) => {
    // A document that isn't a record reads as empty, and values that aren't text are left out.
    const texts = Object.entries(isRecord(stored) ? stored : {}).filter(
      (entry): entry is [string, string] => typeof entry[1] === "string",
    );
    // A sector had one methodology only before there were several.
    const isOld = (key: string) => !key.includes("::") && key !== THEMATIC_KEY;
    // If an old key and its new form are both stored, they end up as one key and the later entry
    // wins.
    const customByKey = Object.fromEntries(
      texts.map(([key, text]) => [
        isOld(key) ? methodologyKey(key, DEFAULT_METHODOLOGY) : key,
        text,
      ]),
    );
    return { data: { customByKey }, rewrite: texts.some(([key]) => isOld(key)) };
  },
  // The bare map is written, without customByKey around it, which is why read takes its entries
  // from the top level.
  write: ({ customByKey }) => customByKey,
  actions: ({ get, change }) => {
    // Blank text is stored as "": the has actions then answer false, while the get actions return
    // "" and not undefined.
    const put = (key: string, text: string) =>
      change(({ customByKey }) => ({ customByKey: { ...customByKey, [key]: text.trim() } }));
    // The rest pattern builds a new map without the key, so the current state isn't mutated.
    const remove = (key: string) =>
      change(({ customByKey: { [key]: _, ...customByKey } }) => ({ customByKey }));
    const find = (key: string) => get().customByKey[key];
    return {
      setSectorCustom: (sectorId, name, text) => put(methodologyKey(sectorId, name), text),
      clearSectorCustom: (sectorId, name) => remove(methodologyKey(sectorId, name)),
      hasSectorCustom: (sectorId, name) => Boolean(find(methodologyKey(sectorId, name))),
      getSectorCustom: (sectorId, name) => find(methodologyKey(sectorId, name)),
      setThematicCustom: (text) => put(THEMATIC_KEY, text),
      clearThematicCustom: () => remove(THEMATIC_KEY),
      hasThematicCustom: () => Boolean(find(THEMATIC_KEY)),
      getThematicCustom: () => find(THEMATIC_KEY),
    };
  },
});

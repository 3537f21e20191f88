import { randomUUID } from "node:crypto";
import { mkdir, readFile, rename, rm, writeFile } from "node:fs/promises";
import { join } from "node:path";

/** Public answers that are asked once in a lifetime. */
export interface Archive {
  read: <Kept>(name: string) => Promise<Kept | null>;
  write: (name: string, kept: unknown) => Promise<void>;
}

/** Without a folder nothing outlives the relay. What can't be read or written is asked again. */
export function createArchive(folder: string | undefined): Archive {
  if (!folder) return { read: async () => null, write: async () => {} };
  const fileOf = (name: string) => join(folder, `${name}.json`);
  return {
    read: async (name) => {
      try {
        return JSON.parse(await readFile(fileOf(name), "utf8"));
      } catch {
        return null;
      }
    },
    write: async (name, kept) => {
      const draft = `${fileOf(name)}.${randomUUID()}.tmp`;
      try {
        await mkdir(folder, { recursive: true });
        await writeFile(draft, JSON.stringify(kept));
        await rename(draft, fileOf(name)); // a reader never meets half of it
      } catch (error) {
        await rm(draft, { force: true }).catch(() => {});
        console.warn(`[relay] ${name} isn't kept on disk:`, error);
      }
    },
  };
}

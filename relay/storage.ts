import { mkdir, open, readFile, rename, rm } from "node:fs/promises";
import { join } from "node:path";
import { type StorageKey, VAULT_DATA_KEYS } from "../src/core/storage/keys";
import { HttpError, type Routes } from "./router";

const KEYS = new Set<string>([...VAULT_DATA_KEYS, "vault"] satisfies StorageKey[]);

/** The desktop's documents: one JSON file each, replaced whole or not at all. */
export function storageRoutes(folder: string): Routes {
  const fileOf = (key = "") => {
    // The key becomes a file name: only the known ones do.
    if (!KEYS.has(key)) throw new HttpError(404, `Document inconnu : ${key}`);
    return join(folder, `${key}.json`);
  };

  return {
    "GET /storage/:key": async ({ params }) => {
      try {
        return JSON.parse(await readFile(fileOf(params.key), "utf8"));
      } catch (error) {
        if ((error as NodeJS.ErrnoException).code === "ENOENT") return null;
        throw error;
      }
    },
    "POST /storage/:key": async ({ params, body }) => {
      const file = fileOf(params.key);
      await mkdir(folder, { recursive: true, mode: 0o700 });
      const draft = `${file}.${process.pid}.${Date.now()}.tmp`;
      const handle = await open(draft, "w", 0o600);
      try {
        await handle.writeFile(JSON.stringify(body ?? null));
        await handle.sync(); // a power cut must leave the old file or the new one
      } finally {
        await handle.close();
      }
      await rename(draft, file);
      return { ok: true };
    },
    "DELETE /storage/:key": async ({ params }) => {
      await rm(fileOf(params.key), { force: true });
      return { ok: true };
    },
  };
}

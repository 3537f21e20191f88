import { randomUUID } from "node:crypto";
import { existsSync } from "node:fs";
import { mkdir, open, readdir, readFile, rename, rm } from "node:fs/promises";
import { basename, join } from "node:path";
import { VAULT_DATA_KEYS } from "../src/core/storage/register";
import { HttpError, isRecord, type Routes } from "./router";

const KEYS = new Set<string>([...VAULT_DATA_KEYS, "vault"]);
/** The drafts of a change that is under way, by document; null for one that goes. */
type Change = Record<string, string | null>;

const CHANGE_FILE = "change.json";
const DRAFT_ENDING = ".tmp";

/** The desktop's documents: one JSON file each, replaced whole or not at all. */
export function storageRoutes(folder: string): Routes {
  const fileOf = (key = "") => {
    // The key becomes a file name: only the known ones do.
    if (!KEYS.has(key)) throw new HttpError(404, `Document inconnu : ${key}`);
    return join(folder, `${key}.json`);
  };

  // One job after the other: a reader never meets half of a change, nor two writers each other.
  let lastJob: Promise<unknown> = Promise.resolve();
  /** False as long as a noted change may wait for its end, as after an interrupted run. */
  let isSettled = false;
  function inTurn<T>(job: () => Promise<T>): Promise<T> {
    const turn = lastJob
      .then(async () => {
        await settle();
        return job();
      })
      .catch((error) => {
        throw refusalOf(error);
      });
    lastJob = turn.catch(() => {
      isSettled = false; // what it has left behind goes before the next one
    });
    return turn;
  }

  /** The new file beside the old one; a power cut must leave the one or the other. */
  async function writeDraft(file: string, value: unknown): Promise<string> {
    await mkdir(folder, { recursive: true, mode: 0o700 });
    const draft = `${file}.${randomUUID()}${DRAFT_ENDING}`;
    const handle = await open(draft, "w", 0o600);
    try {
      await handle.writeFile(JSON.stringify(value));
      await handle.sync();
    } catch (error) {
      // Left behind on a full disk, it would take the room of all later ones.
      await rm(draft, { force: true });
      throw error;
    } finally {
      await handle.close();
    }
    return draft;
  }

  async function write(file: string, value: unknown): Promise<void> {
    await rename(await writeDraft(file, value), file);
  }

  /**
   * Drafts of all documents come first: a full disk then changes nothing. Once the change is
   * noted it is made: only names remain to be changed, at the latest before the next job.
   */
  async function writeTogether(documents: Record<string, unknown>): Promise<void> {
    const change: Change = {};
    isSettled = false;
    for (const [key, value] of Object.entries(documents)) {
      change[key] = value === null ? null : basename(await writeDraft(fileOf(key), value));
    }
    await write(join(folder, CHANGE_FILE), change);
    await settle().catch((error) => console.error("A noted change is still to be made:", error));
  }

  /** Makes the change that was noted, if any, and removes the drafts of one that never was. */
  async function settle(): Promise<void> {
    if (isSettled) return;
    if (existsSync(folder)) {
      const noted = (await readJson(join(folder, CHANGE_FILE))) as Change | null;
      for (const [key, draft] of Object.entries(noted ?? {})) {
        if (draft === null) await rm(fileOf(key), { force: true });
        else if (existsSync(join(folder, draft))) await rename(join(folder, draft), fileOf(key));
      }
      await rm(join(folder, CHANGE_FILE), { force: true });
      for (const name of await readdir(folder)) {
        if (name.endsWith(DRAFT_ENDING)) await rm(join(folder, name), { force: true });
      }
    }
    isSettled = true;
  }

  return {
    "GET /storage/:key": ({ params }) => {
      const file = fileOf(params.key);
      return inTurn(() => readDocument(file));
    },
    "POST /storage/:key": async ({ params, body }) => {
      const file = fileOf(params.key);
      await inTurn(() => write(file, body));
      return { ok: true };
    },
    "DELETE /storage/:key": async ({ params }) => {
      const file = fileOf(params.key);
      await inTurn(() => rm(file, { force: true }));
      return { ok: true };
    },
    /** Several documents by key, all or none; null removes one. */
    "POST /storage": async ({ body }) => {
      if (!isRecord(body)) throw new HttpError(400, "Des documents par nom sont attendus.");
      for (const key of Object.keys(body)) fileOf(key);
      await inTurn(() => writeTogether(body));
      return { ok: true };
    },
  };
}

/** The system names a call and a code, the user reads a sentence. */
function refusalOf(error: unknown): unknown {
  const { code } = error as NodeJS.ErrnoException;
  if (!code) return error;
  console.error("[relay] documents:", error);
  return code === "ENOSPC" || code === "EDQUOT"
    ? new HttpError(
        507,
        "Le disque est plein : rien n'a été modifié. Faites de la place, puis réessayez.",
      )
    : new HttpError(
        500,
        `Le disque refuse l'accès aux données de KVN (${code}) : rien n'a été modifié.`,
      );
}

/** A damaged file goes out as the text that it is: the page keeps it aside. */
async function readDocument(file: string): Promise<unknown> {
  try {
    return await readJson(file);
  } catch (error) {
    if (error instanceof SyntaxError) return readFile(file, "utf8");
    throw error;
  }
}

async function readJson(file: string): Promise<unknown> {
  try {
    return JSON.parse(await readFile(file, "utf8"));
  } catch (error) {
    if ((error as NodeJS.ErrnoException).code === "ENOENT") return null;
    throw error;
  }
}

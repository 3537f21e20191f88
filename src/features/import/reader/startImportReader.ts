import { i18n } from "../../../i18n/i18n";
import type { ImportedTransaction } from "../records";
import type { ImportTasks } from "./importTasks";
import type { TaskAnswer, TaskRequest } from "./importWorker";

/** Far more than the longest export takes on a slow phone: such a file is made to last. */
const LIMIT_MS = 60_000;

/** Reads one file at a time, and parses it for as many accounts as it is asked to. */
export interface ImportReader extends ImportTasks {
  /** Also ends a reading that still runs: its promise then stays open. */
  close: () => void;
}

/**
 * Files are read and parsed beside the page, which stays alive meanwhile. Tests, which have no
 * workers, put `createImportTasks` in its place.
 */
export function startImportReader(): ImportReader {
  const worker = new Worker(new URL("./importWorker.ts", import.meta.url), { type: "module" });
  let giveUp = () => {};
  const failure = new Promise<never>((_, reject) => {
    worker.addEventListener("error", ({ message }) => reject(new Error(message)));
    giveUp = () => {
      worker.terminate();
      reject(new Error(i18n.t("brokerImport.readingTooLong")));
    };
  });
  failure.catch(() => {}); // told to whoever asks for something

  function ask<Name extends keyof ImportTasks>(name: Name, args: Parameters<ImportTasks[Name]>) {
    const { port1, port2 } = new MessageChannel();
    const transactions: ImportedTransaction[] = [];
    const answer = new Promise((resolve, reject) => {
      port1.onmessage = ({ data }: MessageEvent<TaskAnswer>) => {
        if ("transactions" in data) {
          transactions.push(...data.transactions);
          return;
        }
        port1.close();
        if ("refusal" in data) reject(new Error(data.refusal));
        else resolve(transactions.length > 0 ? { ...data.result, transactions } : data.result);
      };
    });
    const { language } = i18n;
    const { brokerImport } = i18n.getResourceBundle(language, "translation");
    worker.postMessage({ name, args, language, brokerImport } satisfies TaskRequest, [port2]);
    const timer = setTimeout(() => giveUp(), LIMIT_MS);
    return Promise.race([answer, failure]).finally(() => clearTimeout(timer)) as ReturnType<
      ImportTasks[Name]
    >;
  }
  return {
    open: (...args) => ask("open", args),
    parse: (...args) => ask("parse", args),
    readText: (...args) => ask("readText", args),
    close: () => {
      worker.terminate();
      giveUp = () => {};
    },
  };
}

import { frenchSpaces } from "../../../i18n/frenchSpaces";
import { i18n } from "../../../i18n/i18n";
import type { ImportedTransaction } from "../records";
import { createImportTasks, type ImportTasks } from "./importTasks";

/** What the page asks for, with the importers' messages in the user's language. */
export interface TaskRequest {
  name: keyof ImportTasks;
  args: unknown[];
  language: string;
  brokerImport: object;
}

/** Any number of transactions, then the result that they belong to. */
export type TaskAnswer =
  { transactions: ImportedTransaction[] } | { result: object } | { refusal: string };

/** The page stands still while it takes a message in: long lists go over in pieces. */
const PIECE = 2_000;

const tasks = createImportTasks() as Record<string, (...args: unknown[]) => Promise<object>>;

async function answer(request: TaskRequest, send: (answer: TaskAnswer) => void): Promise<void> {
  const { name, args, language, brokerImport } = request;
  try {
    if (i18n.language !== language) {
      const resources = { [language]: { translation: { brokerImport } } };
      await i18n.use(frenchSpaces).init({
        lng: language,
        resources,
        interpolation: { escapeValue: false },
        postProcess: frenchSpaces.name,
      });
    }
    const result = (await tasks[name]?.(...args)) ?? {};
    const { transactions = [] } = result as { transactions?: ImportedTransaction[] };
    for (let start = 0; start < transactions.length; start += PIECE) {
      send({ transactions: transactions.slice(start, start + PIECE) });
    }
    send({ result: { ...result, ...(transactions.length > 0 && { transactions: [] }) } });
  } catch (error) {
    send({ refusal: error instanceof Error ? error.message : String(error) });
  }
}

addEventListener("message", ({ data, ports: [port] }: MessageEvent<TaskRequest>) => {
  void answer(data, (message) => port?.postMessage(message));
});

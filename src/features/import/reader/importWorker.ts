import { i18n } from "../../../i18n/i18n";
import { createImportTasks, type ImportTasks } from "./importTasks";

/** What the page asks for, with the importers' messages in the user's language. */
export interface TaskRequest {
  name: keyof ImportTasks;
  args: unknown[];
  language: string;
  brokerImport: object;
}

export type TaskAnswer = { result: unknown } | { refusal: string };

const tasks = createImportTasks() as Record<string, (...args: unknown[]) => Promise<unknown>>;

async function answer(request: TaskRequest): Promise<TaskAnswer> {
  const { name, args, language, brokerImport } = request;
  try {
    if (i18n.language !== language) {
      const resources = { [language]: { translation: { brokerImport } } };
      await i18n.init({ lng: language, resources, interpolation: { escapeValue: false } });
    }
    return { result: await tasks[name]?.(...args) };
  } catch (error) {
    return { refusal: error instanceof Error ? error.message : String(error) };
  }
}

addEventListener("message", async ({ data, ports }: MessageEvent<TaskRequest>) => {
  ports[0]?.postMessage(await answer(data));
});

import { answerJson } from "../answerText";
import { FROM_RELAY, isRecord, textField } from "../router";
import { tooLong } from "./refusals";
import { countOf, type ModelQuestion, type ModelReply, type Post } from "./services";

const DEFAULT_SERVER = process.env.OLLAMA_URL || "http://127.0.0.1:11434";

/** However the address was typed: with or without its scheme, or as that of the chat. */
function serverUrl(typed: string, path: string): string {
  const address = (typed.trim() || DEFAULT_SERVER).replace(/\/+$/, "");
  const whole = /^https?:\/\//i.test(address) ? address : `http://${address}`;
  return `${whole.replace(/(\/v1)?(\/chat\/completions)?$/, "")}${path}`;
}

export async function installedModels(typed: string): Promise<string[]> {
  const response = await fetch(serverUrl(typed, "/api/tags"), {
    redirect: "error",
    headers: { [FROM_RELAY]: "1" },
    signal: AbortSignal.timeout(5_000),
  });
  const answer = await answerJson(response);
  const models = isRecord(answer) && Array.isArray(answer.models) ? answer.models : [];
  return models.map((model) => textField(model, "name")).filter(Boolean);
}

/** A server loads its model anew for each other size of room, so sizes are few. */
const ROOM_STEP = 8_192;
const TOKENS_OF_A_PICTURE = 3_000;

/** Rather too many: some models take each digit for a token. */
function tokensOf(text: string): number {
  const letters = text.replace(/\P{L}/gu, "").length;
  const signs = text.replace(/[\p{L} ]/gu, "").length;
  return letters / 3 + signs;
}

/** For the question and its answer, which tells each line of a document at twice its length. */
function neededRoom({ prompt, images }: ModelQuestion): number {
  const needed = 3 * tokensOf(prompt) + images.length * TOKENS_OF_A_PICTURE;
  return Math.max(1, Math.ceil(needed / ROOM_STEP)) * ROOM_STEP;
}

async function largestRoom(post: Post, typed: string, model: string): Promise<number> {
  const { model_info } = await post(serverUrl(typed, "/api/show"), { model });
  const about = isRecord(model_info) ? model_info : {};
  return (
    countOf(about[`${about["general.architecture"]}.context_length`]) || Number.POSITIVE_INFINITY
  );
}

/**
 * Over the server's own interface: the one that it shares with other providers gives every question
 * the same small room, and silently cuts what doesn't fit.
 */
export async function askOllama(
  post: Post,
  typed: string,
  question: ModelQuestion,
): Promise<ModelReply> {
  const { model, prompt, images } = question;
  const room = Math.min(neededRoom(question), await largestRoom(post, typed, model));
  const pictures = images.map((url) => url.slice(url.indexOf(",") + 1));
  const answer = await post(serverUrl(typed, "/api/chat"), {
    model,
    messages: [{ role: "user", content: prompt, ...(images.length > 0 && { images: pictures }) }],
    stream: false,
    options: { num_ctx: room },
    // Newer servers then refuse what doesn't fit, instead of cutting it.
    truncate: false,
    shift: false,
  });
  const inputTokens = countOf(answer.prompt_eval_count);
  const outputTokens = countOf(answer.eval_count);
  if (inputTokens + outputTokens >= room) throw tooLong(model, 200);
  return { text: textField(answer.message, "content"), inputTokens, outputTokens };
}

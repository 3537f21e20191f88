import { messageOf } from "../../core/format/messageOf";
import { isRecord } from "../../core/storage/storedValues";
import { i18n } from "../../i18n/i18n";
import { isOutOfMemoryError, normalizeOllamaUrl } from "./addresses";

export interface OllamaDirectTestResult {
  ok: boolean;
  /** 0 when no answer came. */
  httpStatus: number;
  message: string;
  suggestion: string | null;
  latencyMs: number | null;
  testedModel: string;
}

/** Starts the model server so that it answers this page, and no other one. */
export function ollamaStartCommand(): string {
  return `OLLAMA_ORIGINS="${location.origin}" ollama serve`;
}

/** Asks the user's own model server for one word, from the page itself: the relay may not reach it. */
export async function testOllamaDirect(
  address: string,
  model: string,
): Promise<OllamaDirectTestResult> {
  const result = (
    httpStatus: number,
    message: string,
    suggestion: string | null,
    latencyMs: number | null,
  ) => ({ ok: false, httpStatus, message, suggestion, latencyMs, testedModel: model });

  const target = normalizeOllamaUrl(address);
  if (!target) return result(0, text("urlEmpty"), text("urlEmptySuggestion"), null);

  const start = performance.now();
  const elapsed = () => Math.round(performance.now() - start);
  let response: Response;
  let latency: number;
  let body: string;
  try {
    response = await fetch(target, {
      method: "POST",
      headers: { "Content-Type": "application/json" },
      body: JSON.stringify({
        model,
        messages: [{ role: "user", content: "ping" }],
        max_tokens: 1,
      }),
    });
    latency = elapsed();
    body = await response.text();
  } catch (failure) {
    const causes = { command: ollamaStartCommand(), detail: messageOf(failure) };
    return result(0, text("unreachable"), text("unreachableSuggestion", causes), elapsed());
  }

  const { ok, status } = response;
  if (ok) return { ...result(status, text("ok", { model, latency }), null, latency), ok };
  if (status === 404 || /not.?found|no such model/i.test(body)) {
    const advice = text("modelNotInstalledSuggestion", { model });
    return result(404, text("modelNotInstalled", { model }), advice, latency);
  }
  if (isOutOfMemoryError(body)) {
    return result(status, text("outOfMemory", { model }), text("outOfMemorySuggestion"), latency);
  }
  const detail = refusalIn(body);
  const advice = detail ? text("rejectedDetail", { detail }) : text("rejectedSuggestion");
  return result(status, text("rejected", { status }), advice, latency);
}

function text(key: string, values: Record<string, unknown> = {}): string {
  return i18n.t(`ollamaClient.${key}`, values);
}

function refusalIn(body: string): string {
  try {
    const { error } = JSON.parse(body);
    if (isRecord(error) && typeof error.message === "string" && error.message) return error.message;
  } catch {
    // A proxy in between answers with a page.
  }
  return body.slice(0, 200);
}

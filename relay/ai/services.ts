import { isRecord, textField } from "../router";

export interface ModelQuestion {
  model: string;
  prompt: string;
  /** Data URLs. */
  images: readonly string[];
}

export interface ModelReply {
  text: string;
  /** As the provider names it, where it does. */
  model?: unknown;
  inputTokens: number;
  outputTokens: number;
  /** The model had more to say than it was allowed to. */
  isCut?: boolean;
}

/** Sends a body and gives the answer; one that is a refusal is raised. */
export type Post = (address: string, body: object) => Promise<Record<string, unknown>>;

export const countOf = (value: unknown) => (typeof value === "number" ? value : 0);

/** Some models answer in blocks: their thoughts and sources, and the text. */
function textOf(content: unknown): string {
  if (typeof content === "string") return content;
  const blocks = Array.isArray(content) ? content.filter(isRecord) : [];
  return blocks
    .filter(({ type = "text" }) => type === "text" || type === "output_text")
    .map((block) => textField(block, "text"))
    .join("");
}

function contentOf({ prompt, images }: ModelQuestion) {
  if (images.length === 0) return prompt;
  const pictures = images.map((url) => ({ type: "image_url", image_url: { url } }));
  return [{ type: "text", text: prompt }, ...pictures];
}

/** The interface that most providers share. */
export async function askChat(
  post: Post,
  address: string,
  question: ModelQuestion,
): Promise<ModelReply> {
  const { model } = question;
  const messages = [{ role: "user", content: contentOf(question) }];
  const { choices, usage, model: answered } = await post(address, { model, messages });
  const [choice] = Array.isArray(choices) ? choices.filter(isRecord) : [];
  const { prompt_tokens, completion_tokens } = isRecord(usage) ? usage : {};
  return {
    text: isRecord(choice?.message) ? textOf(choice.message.content) : "",
    model: answered,
    inputTokens: countOf(prompt_tokens),
    outputTokens: countOf(completion_tokens),
    isCut: choice?.finish_reason === "length",
  };
}

/** The provider's own successors of the models that users have chosen by these names. */
const PERPLEXITY_MODELS: Record<string, { model: string } | { preset: string }> = {
  sonar: { model: "perplexity/sonar" },
  "sonar-pro": { preset: "fast" },
  "sonar-reasoning-pro": { preset: "medium" },
};

export async function askPerplexity(
  post: Post,
  { model, prompt }: ModelQuestion,
): Promise<ModelReply> {
  const answer = await post("https://api.perplexity.ai/v1/responses", {
    ...(PERPLEXITY_MODELS[model] ?? { model }),
    input: prompt,
    tools: [{ type: "web_search" }],
  });
  const output = Array.isArray(answer.output) ? answer.output.filter(isRecord) : [];
  const { input_tokens, output_tokens } = isRecord(answer.usage) ? answer.usage : {};
  return {
    text: output
      .filter(({ type }) => type === "message")
      .map(({ content }) => textOf(content))
      .join(""),
    model: answer.model,
    inputTokens: countOf(input_tokens),
    outputTokens: countOf(output_tokens),
  };
}

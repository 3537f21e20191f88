/** More than any of our sources has to say, and still read in a moment. */
export const MAX_ANSWER_BYTES = 32 * 1024 * 1024;

/** What an outside service sends. An answer that doesn't end is given up. */
export async function answerBytes(body: AsyncIterable<Uint8Array>): Promise<Buffer> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of body) {
    size += chunk.length;
    if (size > MAX_ANSWER_BYTES) throw new Error("La réponse du service est trop longue.");
    chunks.push(chunk);
  }
  return Buffer.concat(chunks);
}

export async function answerText({ body }: Response): Promise<string> {
  return body ? new TextDecoder().decode(await answerBytes(body)) : "";
}

export async function answerJson(response: Response): Promise<unknown> {
  return JSON.parse(await answerText(response));
}

/** More than any of our sources has to say, and still read in a moment. */
export const MAX_ANSWER_BYTES = 32 * 1024 * 1024;

/** The text of an outside service's answer. One that inflates without end is given up. */
export async function answerText(response: Response): Promise<string> {
  const chunks: Uint8Array[] = [];
  let size = 0;
  for await (const chunk of response.body ?? []) {
    size += chunk.length;
    if (size > MAX_ANSWER_BYTES) throw new Error("La réponse du service est trop longue.");
    chunks.push(chunk);
  }
  return new TextDecoder().decode(Buffer.concat(chunks));
}

export async function answerJson(response: Response): Promise<unknown> {
  return JSON.parse(await answerText(response));
}

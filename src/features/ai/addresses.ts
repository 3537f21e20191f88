/** The chat address of a local model server, however its address was typed. */
export function normalizeOllamaUrl(address: string): string {
  const trimmed = address.trim().replace(/\/+$/, "");
  if (!trimmed || trimmed.endsWith("/chat/completions")) return trimmed;
  return `${trimmed}${trimmed.endsWith("/v1") ? "" : "/v1"}/chat/completions`;
}

export function isOutOfMemoryError(text: string): boolean {
  return /unable to allocate|failed to allocate|out of memory|requires more system memory|insufficient memory/i.test(
    text,
  );
}

/** The first letters of the first two words. */
export function investorInitials(name: string): string {
  const words = name.split(/\s+/).filter(Boolean).slice(0, 2);
  return words.map((word) => [...word][0]?.toUpperCase()).join("");
}

const TONES = [
  "border-info/40 bg-info-tint text-info",
  "border-purple/40 bg-purple-tint text-purple",
  "border-brand/40 bg-brand-tint text-brand",
  "border-border bg-raised text-muted",
] as const;

/** Told by the id alone: an investor keeps his colour whoever stands around him. */
export function investorAvatarTone(id: string): string {
  let sum = 0;
  for (let index = 0; index < id.length; index += 1) sum += id.charCodeAt(index);
  return TONES[sum % TONES.length] ?? TONES[0];
}

interface Kept<State> {
  get: () => State;
  set: (patch: Partial<State>) => void;
  savePortfolio: () => Promise<void>;
}

/**
 * Makes a change and writes it. When the write fails the change is taken back: told that nothing
 * was saved, the user tries again, and a purchase or an account must not count twice.
 */
export async function keepChange<State extends object>(
  { get, set, savePortfolio }: Kept<State>,
  patch: Partial<State>,
): Promise<void> {
  const before = get();
  set(patch);
  try {
    await savePortfolio();
  } catch (error) {
    // What a later change has already built on stays: its own write tells of it.
    const fields = (Object.keys(patch) as (keyof State)[]).filter(
      (field) => get()[field] === patch[field],
    );
    set(Object.fromEntries(fields.map((field) => [field, before[field]])) as Partial<State>);
    throw error;
  }
}

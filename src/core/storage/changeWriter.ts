interface Memory<Data> {
  current: () => Data;
  write: (data: Data) => Promise<void>;
  /** Puts back what was last written, when a change couldn't be. */
  takeBack: (lastKept: Data) => void;
}

/**
 * Writes a document whole after each change. A change that couldn't be written is taken back:
 * told that nothing was saved, the user tries again, and a purchase must not count twice.
 */
export function createChangeWriter<Data>({ current, write, takeBack }: Memory<Data>) {
  let newestSave: Promise<void> = Promise.resolve();
  // Shared by the changes whose writes are still running: what memory returns to if they fail.
  let unsaved: { lastKept: Data } | null = null;

  function save(): Promise<void> {
    const data = current();
    const changes = unsaved;
    const outcome: Promise<void> = write(data).then(
      () => {
        if (changes) changes.lastKept = data;
        if (newestSave === outcome) unsaved = null;
      },
      (error) => {
        // A later write carries this change too: it tells whether the change was kept.
        if (newestSave !== outcome) return newestSave;
        if (changes && changes === unsaved) takeBack(changes.lastKept);
        unsaved = null;
        throw error;
      },
    );
    newestSave = outcome;
    return outcome;
  }

  return {
    save,
    change(apply: () => void): Promise<void> {
      unsaved ??= { lastKept: current() };
      apply();
      return save();
    },
    /** Memory takes over a whole document: earlier changes no longer lead back to the old one. */
    forgetChanges(): void {
      unsaved = null;
    },
  };
}

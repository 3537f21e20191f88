interface UpdateCheckState {
  /** Epoch milliseconds of the last attempt; 0 when there was none. */
  lastCheckAt: number;
  dismissedVersion: string | null;
}

const KEY = "kvn.update.v1";

export function readUpdateCheckState(): UpdateCheckState {
  try {
    const { lastCheckAt, dismissedVersion } = JSON.parse(localStorage.getItem(KEY) ?? "{}");
    return {
      lastCheckAt: typeof lastCheckAt === "number" ? lastCheckAt : 0,
      dismissedVersion: typeof dismissedVersion === "string" ? dismissedVersion : null,
    };
  } catch {
    return { lastCheckAt: 0, dismissedVersion: null };
  }
}

export function writeUpdateCheckState(patch: Partial<UpdateCheckState>): void {
  try {
    localStorage.setItem(KEY, JSON.stringify({ ...readUpdateCheckState(), ...patch }));
  } catch {
    // Without storage the check merely comes back sooner.
  }
}

const DAY_MS = 86_400_000;

/** A last check in the future comes from a clock that was wrong: it counts as none. */
export function isCheckDue(lastCheckAt: number, now: number): boolean {
  return lastCheckAt > now || now - lastCheckAt >= DAY_MS;
}

/*
 * Holds the vault's status for the interface and runs each action that opens, locks, switches or
 * re-keys it. The header and the unlocked key live in the storage layer's holders, and the status
 * is worked out from them after each change. Actions that touch the header queue behind one
 * another, whereas a lock acts at once unless a switch is under way. init has to run first: until
 * then the status is unknown and news from other windows is ignored.
 */
import { createStore, type StoreApi } from "zustand/vanilla";
import {
  changeVaultPin,
  enrollBiometric,
  hasBiometric,
  isVaultMeta,
  newBiometricSecret,
  regenerateRecoveryCode,
  removeBiometric,
  type UnlockedVault,
  unlockWithBiometricSecret,
  unlockWithPin,
  unlockWithRecoveryCode,
  type VaultHeader,
} from "../../core/crypto/vaultKeys";
import { withTimeout } from "../../core/format/async";
import { messageOf } from "../../core/format/messageOf";
import type { StorageKey } from "../../core/storage/keys";
import { storage } from "../../core/storage/storage";
import {
  getUnlockedVault,
  getVaultMeta,
  isVaultConfigured,
  isVaultUnlocked,
  setUnlockedVault,
  setVaultMeta,
} from "../../core/storage/vaultHolders";
import {
  clearBiometricSecret,
  probeBiometrics,
  readBiometricSecret,
  storeBiometricSecret,
} from "./biometrics";
import { requireVault, sealDocuments, switchVaultOff, switchVaultOn } from "./vaultSwitch";

export type VaultStatus = "unknown" | "boot-error" | "no-vault" | "locked" | "unlocked";
/** The user's own code, or the recovery code. */
export type UnlockMode = "pin" | "recovery";

interface VaultState {
  status: VaultStatus;
  /** Why the vault's header couldn't be read; empty otherwise. */
  bootError: string;
  bioAvailable: boolean;
  /**
   * Read from the header held, so it tells what the vault accepts, not what the device can do.
   */
  bioEnrolled: boolean;
  /** What the test of the biometrics found, for support. */
  bioDiag: string;
}

interface VaultActions {
  /** Never raises. */
  init: () => Promise<void>;
  unlock: (code: string, mode: UnlockMode) => Promise<void>;
  unlockWithBiometric: () => Promise<void>;
  lock: () => void;
  /** Answers with the recovery code, which is kept nowhere. */
  enableVault: (code: string) => Promise<string>;
  disableVault: () => Promise<void>;
  changePin: (current: string, next: string) => Promise<void>;
  /** Answers with the new recovery code; the old one stops working. */
  regenerateRecovery: () => Promise<string>;
  enableBiometric: () => Promise<void>;
  disableBiometric: () => Promise<void>;
}

export type VaultStore = VaultState & VaultActions;

const PROBE_LIMIT_MS = 5_000;

export function createVaultStore(): StoreApi<VaultStore> {
  return createStore<VaultStore>()((set, get) => {
    // Number of the newest init; an older one that finishes late compares its own number with this
    // and drops its result.
    let latestStart = 0;
    let lastAction: Promise<unknown> = Promise.resolve();
    // While documents change their form the key must stay held: a lock waits for the end.
    let isSwitching = false;
    // Set by a lock that came during a switch, and honoured when the switch ends.
    let isLockWanted = false;

    /** Each action finds the header as the one before has left it. */
    function inTurn<T>(action: () => Promise<T>): Promise<T> {
      // lastAction never rejects, because its copy of the turn swallows the error, so a failed
      // action doesn't block the next. The caller gets the turn itself and still sees the failure.
      const turn = lastAction.then(action);
      lastAction = turn.catch(() => {});
      return turn;
    }

    // The header decides first: without one the status is no-vault whatever key is held. With one,
    // the key makes the difference between unlocked and locked.
    function showHolders(): void {
      const header = getVaultMeta();
      const openness = isVaultUnlocked() ? "unlocked" : "locked";
      set({
        status: header ? openness : "no-vault",
        bootError: "",
        bioEnrolled: header !== null && hasBiometric(header),
      });
    }

    async function readHeader(isLatest: () => boolean): Promise<void> {
      try {
        const stored = await storage.load("vault");
        if (!isLatest()) return;
        setVaultMeta(isVaultMeta(stored) ? stored : null);
        showHolders();
      } catch (error) {
        if (!isLatest()) return;
        set({ status: "boot-error", bootError: messageOf(error), bioEnrolled: false });
      }
    }

    async function testBiometrics(isLatest: () => boolean): Promise<void> {
      // A probe that fails or outlasts the limit becomes "not available" with the reason in diag,
      // so init still completes.
      const { available, diag } = await withTimeout(probeBiometrics(), PROBE_LIMIT_MS).catch(
        (error) => ({ available: false, diag: `probe-threw=${messageOf(error)}` }),
      );
      if (isLatest()) set({ bioAvailable: available, bioDiag: diag });
    }

    function requireHeader(): VaultHeader {
      const header = getVaultMeta();
      if (!header) throw new Error("Aucun coffre configuré.");
      return header;
    }

    // Needs both holders filled; a locked vault has a header but no key and is refused here.
    function requireOpenVault(): { header: VaultHeader; vault: UnlockedVault } {
      const header = getVaultMeta();
      const vault = getUnlockedVault();
      if (!header || !vault) throw new Error("Coffre non déverrouillé.");
      return { header, vault };
    }

    async function open(vault: UnlockedVault): Promise<void> {
      // The key must be held before the opening is announced, since those who waited for it will
      // then read and write documents. Sealing comes last, and its failure is only logged: the
      // vault stays open.
      setUnlockedVault(vault);
      showHolders();
      storage.announceOpening();
      // A switch that was interrupted in a browser without a database leaves documents in clear.
      await sealDocuments({ header: requireHeader(), vault }).catch((error) => {
        console.error("[unlock] des documents restent en clair :", error);
      });
    }

    /** Stored before it is held: a later write must never bring back a wrap that nobody knows. */
    async function replaceHeader(header: VaultHeader): Promise<void> {
      const replace = async (stored: ReadonlyMap<StorageKey, string>) => {
        // Checked against the stored texts that rewrite hands over, not against this window's own
        // header, which another window may have outdated.
        requireVault(header, stored);
        return new Map([["vault", JSON.stringify(header)]] as const);
      };
      await storage.rewrite(["vault"], replace, () => setVaultMeta(header));
      showHolders();
    }

    // Success or failure, the end is the same: a lock asked for meanwhile drops the key, then the
    // status is worked out afresh. After a completed switching off there is no header left, so
    // even with such a lock the status is no-vault.
    async function runSwitch<T>(run: () => Promise<T>): Promise<T> {
      isSwitching = true;
      try {
        return await run();
      } finally {
        isSwitching = false;
        if (isLockWanted) setUnlockedVault(null);
        isLockWanted = false;
        showHolders();
      }
    }

    /** Another window changed, made or removed the vault. */
    async function followOtherWindow(): Promise<void> {
      const stored = await storage.load("vault");
      if (isVaultMeta(stored)) {
        // The creation date identifies the vault. When it matches, only the header is replaced and
        // the key stays held, so an open window stays open.
        const isOurs = stored.createdAt === getVaultMeta()?.createdAt;
        if (!isOurs) setUnlockedVault(null); // our key opens none of its documents
        setVaultMeta(stored);
      } else if (isVaultConfigured()) {
        setVaultMeta(null);
        setUnlockedVault(null);
        // Without a vault nothing is locked any more, so whoever waited for an unlocking is told
        // now.
        storage.announceOpening();
      }
      showHolders();
    }

    storage.onForeignChange("vault", () => {
      // No header has been read yet in these states; the next init reads the stored one anyway.
      if (get().status === "unknown" || get().status === "boot-error") return;
      inTurn(followOtherWindow).catch((error) => {
        console.error("[vaultStore] coffre changé dans une autre fenêtre, illisible :", error);
      });
    });

    return {
      status: "unknown",
      bootError: "",
      bioAvailable: false,
      bioEnrolled: false,
      bioDiag: "",

      // Two calls in a row get the numbers 1 and 2, and only the second may then write its
      // findings. The header and the biometrics are read side by side, so a slow probe doesn't
      // hold back the status.
      init: async () => {
        latestStart += 1;
        const start = latestStart;
        const isLatest = () => start === latestStart;
        await Promise.all([readHeader(isLatest), testBiometrics(isLatest)]);
      },

      // A wrong code rejects before open is reached, so neither the key nor the status changes.
      unlock: (code, mode) =>
        inTurn(async () => {
          const unlockWith = mode === "pin" ? unlockWithPin : unlockWithRecoveryCode;
          await open(await unlockWith(requireHeader(), code));
        }),

      unlockWithBiometric: async () => {
        // Refuses early, before the user is prompted for a vault that doesn't exist.
        requireHeader();
        // Outside its turn: the code must work while the platform's prompt waits.
        const secret = await readBiometricSecret();
        await inTurn(async () => {
          // The code may have opened the vault while the prompt waited. The header is likewise
          // read again below, as it may have changed since.
          if (isVaultUnlocked()) return;
          await open(await unlockWithBiometricSecret(requireHeader(), secret));
        });
      },

      lock: () => {
        if (isSwitching) {
          isLockWanted = true;
          return;
        }
        // The header stays held, which is why the status becomes locked and not no-vault.
        setUnlockedVault(null);
        showHolders();
      },

      enableVault: (code) => inTurn(() => runSwitch(() => switchVaultOn(code))),

      disableVault: () =>
        inTurn(async () => {
          await runSwitch(switchVaultOff);
          // Reached only when the switch succeeded; after a failure the vault is still on and
          // biometrics must go on opening it.
          await clearBiometricSecret();
        }),

      // An open vault is not enough: current must open the header too, as the code or as the
      // recovery code. That result is discarded, and the key already held goes into the new
      // header.
      changePin: (current, next) =>
        inTurn(async () => {
          const { header, vault } = requireOpenVault();
          // Whoever has forgotten his code came in with the other one.
          await unlockWithPin(header, current).catch(() => unlockWithRecoveryCode(header, current));
          await replaceHeader(await changeVaultPin(header, vault, next));
        }),

      regenerateRecovery: () =>
        inTurn(async () => {
          const { header, vault } = requireOpenVault();
          const { meta, recoveryCode } = await regenerateRecoveryCode(header, vault);
          // The new recovery code is handed out only after its header is stored. If the write
          // fails, the caller gets the error and the old code still works.
          await replaceHeader(meta);
          return recoveryCode;
        }),

      enableBiometric: async () => {
        // Taken before the wait, so a lock during the prompt doesn't undo the enrolment; the
        // header is read again in its turn to keep changes made meanwhile.
        const { vault } = requireOpenVault();
        const secret = newBiometricSecret();
        await storeBiometricSecret(secret); // may wait for the user, as above
        await inTurn(async () => {
          await replaceHeader(await enrollBiometric(requireHeader(), vault, secret));
        });
      },

      disableBiometric: () =>
        inTurn(async () => {
          const header = getVaultMeta();
          if (!header) return;
          // The header goes first: if its write fails, the platform's secret is still there and
          // biometrics work as before.
          await replaceHeader(removeBiometric(header));
          await clearBiometricSecret();
        }),
    };
  });
}

/**
 * The one instance the interface shares; a separate call to createVaultStore gives a store with
 * its own queue and flags but the same holders.
 */
export const vaultStore = createVaultStore();

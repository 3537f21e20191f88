import { isVaultMeta, type UnlockedVault, type VaultHeader } from "../crypto/vaultKeys";

// Held for the life of the page and never stored. Only the vault's own store sets them.
let header: VaultHeader | null = null;
let unlocked: UnlockedVault | null = null;

export const getVaultMeta = () => header;
export const setVaultMeta = (meta: VaultHeader | null) => {
  header = meta;
};
export const isVaultConfigured = () => header !== null;

export const getUnlockedVault = () => unlocked;
export const setUnlockedVault = (vault: UnlockedVault | null) => {
  unlocked = vault;
};
export const isVaultUnlocked = () => unlocked !== null;

/** A vault's header with the key that it opens. */
export interface OpenVault {
  header: VaultHeader;
  vault: UnlockedVault;
}

export const heldVault = (): OpenVault | null => header && unlocked && { header, vault: unlocked };

/** The header in its stored form; null when there is none, or something else in its place. */
export function readHeader(stored: string | null | undefined): VaultHeader | null {
  try {
    const found: unknown = JSON.parse(stored ?? "null");
    return isVaultMeta(found) ? found : null;
  } catch {
    return null;
  }
}

type AnyHeader = VaultHeader | null | undefined;

/** A new code changes the header, and not the vault. */
export const isSameVault = (one: AnyHeader, other: AnyHeader) =>
  one?.createdAt === other?.createdAt;

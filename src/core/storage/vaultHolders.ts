import type { UnlockedVault, VaultHeader } from "../crypto/vaultKeys";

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

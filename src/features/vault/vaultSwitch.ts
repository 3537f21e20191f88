import { createVault, isVaultMeta, type UnlockedVault } from "../../core/crypto/vaultKeys";
import { VAULT_DATA_KEYS } from "../../core/storage/register";
import { storage } from "../../core/storage/storage";
import {
  getUnlockedVault,
  getVaultMeta,
  setUnlockedVault,
  setVaultMeta,
} from "../../core/storage/vaultHolders";

/*
 * Switching the vault on or off rewrites every document the user has, and the page may
 * die at any write. Two rules keep each document readable then: nothing is sealed before
 * the header that opens it is stored, and the header goes only once nothing is sealed.
 */

/** Gives the recovery code. After a failure the documents are in clear again, as far as storage allows. */
export async function switchVaultOn(code: string): Promise<string> {
  await assertNothingSealedElsewhere();
  // The key of a failed attempt stays held: some documents may still be sealed with it.
  const held = getUnlockedVault();
  const { meta, recoveryCode, vault } = await createVault(code, held?.dekRaw);
  const isElsewhere = (stored: unknown) => !held && isVaultMeta(stored);
  let isFirst = true;
  try {
    isFirst = await storage.saveUnless(isElsewhere, "vault", meta);
    if (!isFirst) throw vaultExists();
    setVaultMeta(meta);
    setUnlockedVault(vault);
    await sealDocuments(vault);
  } catch (error) {
    // The other window's header opens what it has sealed meanwhile.
    if (isFirst) await returnToClear().catch(tellIncompleteReturn);
    throw error;
  }
  return recoveryCode;
}

const vaultExists = () =>
  new Error("Un coffre existe déjà sur cet appareil. Rechargez la page pour le déverrouiller.");

function tellIncompleteReturn(failure: unknown): void {
  console.error("[enableVault] retour en clair incomplet, le code choisi ouvre tout :", failure);
}

/** Raises when a document can't be read now, or a vault that isn't open here holds some. */
async function assertNothingSealedElsewhere(): Promise<void> {
  if (!getUnlockedVault() && isVaultMeta(await storage.load("vault"))) throw vaultExists();
  for (const key of VAULT_DATA_KEYS) await storage.load(key);
}

async function returnToClear(): Promise<void> {
  await openDocuments();
  await storage.clear("vault");
}

export async function switchVaultOff(): Promise<void> {
  const vault = getUnlockedVault();
  if (!vault) throw new Error("Déverrouille le coffre avant de le désactiver.");
  const header = getVaultMeta();
  try {
    await openDocuments();
  } catch (error) {
    setVaultMeta(header);
    await sealAgain(vault);
    throw error;
  }
  await storage.clear("vault"); // doesn't tell whether it worked
  const left = await storage.load("vault");
  if (isVaultMeta(left)) {
    setVaultMeta(left);
    await sealAgain(vault);
    throw new Error("Le coffre n'a pas pu être retiré : vos données restent chiffrées. Réessayez.");
  }
  setUnlockedVault(null);
}

async function sealAgain(vault: UnlockedVault): Promise<void> {
  await sealDocuments(vault).catch((error) => {
    console.error("[disableVault] des documents restent en clair :", error);
  });
}

/** Leaves those alone that are sealed already. */
export async function sealDocuments(vault: UnlockedVault): Promise<void> {
  for (const key of VAULT_DATA_KEYS) await storage.rewrite(key, { sealWith: vault });
  await storage.rewriteCopies({ sealWith: vault });
}

/** From here on every write is in clear. The key stays held: it opens what is still sealed. */
export async function openDocuments(): Promise<void> {
  setVaultMeta(null);
  for (const key of VAULT_DATA_KEYS) await storage.rewrite(key, { sealWith: null });
  await storage.rewriteCopies({ sealWith: null });
}

import { createVault, type VaultHeader } from "../../core/crypto/vaultKeys";
import { decryptAtRest, encryptAtRest, isAtRestEncrypted } from "../../core/storage/atRest";
import { rewriteCopies, setUnreadableAside, UnopenedDocument } from "../../core/storage/damage";
import type { StorageKey } from "../../core/storage/keys";
import { VAULT_DATA_KEYS } from "../../core/storage/register";
import { storage } from "../../core/storage/storage";
import type { StoredTexts } from "../../core/storage/storedTexts";
import {
  getVaultMeta,
  heldVault,
  isSameVault,
  type OpenVault,
  readHeader,
  setUnlockedVault,
  setVaultMeta,
} from "../../core/storage/vaultHolders";
import { i18n } from "../../i18n/i18n";

/*
 * Switching the vault on or off gives every document another form, together with the header that
 * opens them: all of them or none, whenever the page dies and however little room there is.
 */

const ALL_KEYS: readonly StorageKey[] = ["vault", ...VAULT_DATA_KEYS];

type Stored = ReadonlyMap<StorageKey, string>;

/** Another window may have made, changed or removed the vault. */
export function requireVault(known: VaultHeader | null, stored: Stored): void {
  if (!isSameVault(readHeader(stored.get("vault")), known)) {
    throw new Error(i18n.t("common.vaultChanged"));
  }
}

/** Gives the recovery code. */
export async function switchVaultOn(code: string): Promise<string> {
  const { meta, recoveryCode, vault } = await createVault(code);
  try {
    await sealDocuments({ header: meta, vault }, null);
  } catch (error) {
    // Sealed, but a copy or local storage had no room: then everything goes back.
    if (isSameVault(getVaultMeta(), meta)) {
      await switchVaultOff().catch((failure) => console.error("[enableVault] retour :", failure));
    }
    throw error;
  }
  return recoveryCode;
}

/** Leaves those alone that are sealed already. A vault that isn't `known` yet begins with it. */
export async function sealDocuments(
  { header, vault }: OpenVault,
  known: VaultHeader | null = header,
): Promise<void> {
  const sealed = new Map<string, string>();
  await storage.rewrite(
    ALL_KEYS,
    async (stored) => {
      requireVault(known, stored);
      const texts = new Map<StorageKey, string>();
      if (!known) texts.set("vault", JSON.stringify(header));
      for (const [key, text] of stored) {
        if (key === "vault" || isAtRestEncrypted(text)) continue;
        const block = await encryptAtRest(vault, text);
        sealed.set(text, block);
        texts.set(key, block);
      }
      return texts;
    },
    () => {
      if (!known) hold({ header, vault });
    },
  );
  // The copy of a damaged document stays the same as the document.
  await rewriteCopies((text) =>
    isAtRestEncrypted(text) ? text : (sealed.get(text) ?? encryptAtRest(vault, text)),
  );
  if (sealed.size > 0) await storage.follow();
}

export async function switchVaultOff(): Promise<void> {
  const held = heldVault();
  if (!held) throw new Error("Déverrouille le coffre avant de le désactiver.");
  try {
    await storage.rewrite(
      ALL_KEYS,
      (stored) => openDocuments(held, stored),
      () => hold(null),
    );
  } catch (error) {
    await sealDocuments(held).catch((failure) => {
      console.error("[disableVault] des copies restent en clair :", failure);
    });
    throw error;
  }
}

async function openDocuments({ header, vault }: OpenVault, stored: Stored): Promise<StoredTexts> {
  requireVault(header, stored);
  const opened = new Map<string, string>();
  const texts = new Map<StorageKey, string | null>([["vault", null]]);
  for (const [key, text] of stored) {
    if (!isAtRestEncrypted(text)) continue;
    const json = await decryptAtRest(vault, text).catch(() => {
      throw new UnopenedDocument(key, "damaged");
    });
    opened.set(text, json);
    texts.set(key, json);
  }
  // Before the header goes, without which nobody opens them.
  await rewriteCopies((text) =>
    isAtRestEncrypted(text) ? (opened.get(text) ?? decryptAtRest(vault, text)) : text,
  );
  for (const [key, json] of texts) {
    if (json === null || isJson(json)) continue;
    // Not every place for documents takes a text that can't be read.
    setUnreadableAside(key, json);
    texts.set(key, null);
  }
  return texts;
}

function isJson(text: string): boolean {
  try {
    JSON.parse(text);
    return true;
  } catch {
    return false;
  }
}

function hold(open: OpenVault | null): void {
  setVaultMeta(open?.header ?? null);
  setUnlockedVault(open?.vault ?? null);
}

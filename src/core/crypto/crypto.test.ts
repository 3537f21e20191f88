/*
 * Runs real sealing and opening through the platform's cryptography, for PIN backups and for the
 * vault's two secrets. The tests go through the exported functions and judge results by what opens
 * again and by the message of each refusal. Two things are faked: the random draw behind the
 * transfer PIN, and the secure-context flag.
 */
import { afterEach, expect, test, vi } from "vitest";
import {
  decryptBackup,
  encryptBackup,
  generateTransferPin,
  isEncryptedBackup,
} from "./pinContainer";
import { CRYPTO_UNAVAILABLE_MESSAGE } from "./platformCrypto";
import {
  changeVaultPin,
  createVault,
  regenerateRecoveryCode,
  unlockWithPin,
  unlockWithRecoveryCode,
  wrapDataKey,
} from "./vaultKeys";

// Otherwise the false isSecureContext of the last test would outlive it and make every sealing
// fail.
afterEach(() => vi.unstubAllGlobals());

test("a sealed backup opens with its PIN alone", async () => {
  const container = await encryptBackup("contenu é", "012345");
  expect(isEncryptedBackup(container)).toBe(true);
  expect(await decryptBackup(container, "012345")).toBe("contenu é");
  await expect(decryptBackup(container, "012346")).rejects.toThrow("PIN incorrect");
  const other = await encryptBackup("contenu é", "012345");
  // Same text and same PIN, yet the salt and IV are drawn anew for each container.
  expect(other.ciphertext).not.toBe(container.ciphertext);
  // The PIN is right here: the version is refused before any key is derived.
  await expect(decryptBackup({ ...container, version: 2 }, "012345")).rejects.toThrow("(v2)");
});

test("a backup written years ago still opens, and one altered byte is noticed", async () => {
  const container = {
    format: "kvn-encrypted-backup" as const,
    version: 1,
    salt: "BDpxh3TFcr2KJa2+sb/NXA==",
    iv: "3n0bchoeBjK3zwTt",
    ciphertext: "8XtzNgQ6U5qXjnmJhUtu30e1sdkQM5Jpz31MBNLl",
    exported: "2026-12-03T10:15:30.123Z",
  };
  expect(await decryptBackup(container, "004217")).toBe('{"épargne":1}');
  // Only the first "8" changes, which turns the first byte from 0xF1 into 0xF5. The text remains
  // valid base64, so it is the AES-GCM tag that refuses it.
  const altered = { ...container, ciphertext: container.ciphertext.replace("8", "9") };
  await expect(decryptBackup(altered, "004217")).rejects.toThrow("fichier corrompu");
});

test("a transfer PIN keeps its leading zeros", () => {
  // 3,000,042 modulo 1,000,000 leaves 42, which has to be padded to six digits.
  vi.spyOn(crypto, "getRandomValues").mockReturnValue(new Uint32Array([3_000_042]));
  expect(generateTransferPin()).toBe("000042");
  vi.restoreAllMocks();
});

test("the vault opens with the code, or with the recovery code as people copy it", async () => {
  const { meta, recoveryCode, vault } = await createVault("12 4");
  expect((await unlockWithPin(meta, "12 4")).dekRaw).toEqual(vault.dekRaw);
  await expect(unlockWithPin(meta, "124")).rejects.toThrow("Code incorrect.");
  // Lower case, blanks for dashes and the letter o for zero are all undone by
  // normalizeRecoveryCode.
  const copied = recoveryCode.toLowerCase().replaceAll("-", " ").replaceAll("0", "o");
  expect((await unlockWithRecoveryCode(meta, copied)).dekRaw).toEqual(vault.dekRaw);
  // The first is too short; the second has four characters but nothing except blanks.
  for (const unusable of ["123", "    "]) {
    await expect(createVault(unusable)).rejects.toThrow("au moins 4 caractères");
  }
});

test("a new code or recovery code keeps the data key and ends the old one", async () => {
  const { meta, recoveryCode, vault } = await createVault("1234");
  const recoded = await changeVaultPin(meta, vault, "abcd");
  await expect(unlockWithPin(recoded, "1234")).rejects.toThrow("Code incorrect.");
  // Built on the recoded header, so the result carries both the new code and the new recovery
  // code.
  const renewed = await regenerateRecoveryCode(recoded, vault);
  await expect(unlockWithRecoveryCode(renewed.meta, recoveryCode)).rejects.toThrow();
  const opened = await unlockWithRecoveryCode(renewed.meta, renewed.recoveryCode);
  expect(opened.dekRaw).toEqual(vault.dekRaw);
});

test("a page without secure context says why nothing can be encrypted", async () => {
  const key = new Uint8Array(32);
  expect((await wrapDataKey(key, "secret")).iterations).toBe(310_000);
  // crypto.subtle is still there; the flag alone must be enough to refuse.
  vi.stubGlobal("isSecureContext", false);
  await expect(encryptBackup("", "1")).rejects.toThrow(CRYPTO_UNAVAILABLE_MESSAGE);
  await expect(createVault("1234")).rejects.toThrow(CRYPTO_UNAVAILABLE_MESSAGE);
});

/*
 * Puts one set of biometric calls in front of two platforms: the native plugin on a phone and the
 * secret store of the desktop shell. The phone is tested first, then the desktop; where neither is
 * there, probing answers unavailable while storing and reading throw. On the phone the secret is
 * the password of a credential entry, so storing, reading and clearing must name the same server.
 */
import { messageOf } from "../../core/format/messageOf";
import { i18n } from "../../i18n/i18n";
import { desktopBridge } from "../../platform/desktopBridge";
import { nativeBiometrics } from "../../platform/nativeBridge";
import { isDesktopShell, isNativePlatform } from "../../platform/shells";
import {
  type BiometricProbe,
  clearDesktopBiometric,
  enrollDesktopBiometric,
  probeDesktopBiometrics,
  readDesktopBiometricSecret,
} from "./desktopBiometrics";

/**
 * The entry is looked up by this value: after a change, secrets that are already stored would no
 * longer be found or deleted.
 */
const BIOMETRIC_SERVER_ID = "com.kestrovane.vault";
const BIOMETRIC_USERNAME = "kvn";

export async function probeBiometrics(): Promise<BiometricProbe> {
  if (isNativePlatform()) return probePhone();
  if (isDesktopShell()) return probeDesktopBiometrics();
  return { available: false, diag: "native=false plugin=absent" };
}

async function probePhone(): Promise<BiometricProbe> {
  try {
    // A plugin that names no sensor type still gives a full diagnostic line, with type=? in it.
    const { isAvailable, biometryType = "?" } = await nativeBiometrics().isAvailable();
    const diag = `native=true isAvailable=${isAvailable} type=${biometryType}`;
    return { available: isAvailable === true, diag };
  } catch (error) {
    // A plugin that throws counts as unavailable, and its message goes into the diagnostic line
    // instead of reaching the caller.
    const reason = messageOf(error);
    return { available: false, diag: `native=true error=${reason}` };
  }
}

/** Leaves the secret with the platform, which gives it back to the recognised user alone. */
export async function storeBiometricSecret(secret: string): Promise<void> {
  if (isNativePlatform()) {
    await nativeBiometrics().setCredentials({
      server: BIOMETRIC_SERVER_ID,
      username: BIOMETRIC_USERNAME,
      password: secret,
    });
  } else if (isDesktopShell()) {
    await enrollDesktopBiometric(secret);
  } else {
    throw new Error(i18n.t("biometric.unavailable"));
  }
}

/** Opens the platform's prompt; raises when the user refuses or fails. */
export async function readBiometricSecret(): Promise<string> {
  if (isNativePlatform()) {
    const biometrics = nativeBiometrics();
    // The prompt must come before the read: when it rejects, the function ends here and the
    // credentials aren't requested.
    await biometrics.verify({
      reason: i18n.t("biometric.unlockReason"),
      title: i18n.t("biometric.unlockTitle"),
      subtitle: i18n.t("biometric.unlockSubtitle"),
    });
    return (await biometrics.getCredentials({ server: BIOMETRIC_SERVER_ID })).password;
  }
  if (isDesktopShell()) return readDesktopBiometricSecret();
  throw new Error(i18n.t("biometric.unavailable"));
}

/** Never raises: without its wrap in the vault's header a secret that stays opens nothing. */
export async function clearBiometricSecret(): Promise<void> {
  // A plain browser takes this way too; without a bridge the desktop function resolves having done
  // nothing.
  if (!isNativePlatform()) return clearDesktopBiometric();
  try {
    await nativeBiometrics().deleteCredentials({ server: BIOMETRIC_SERVER_ID });
  } catch (error) {
    console.warn("[clearBiometricSecret]", error);
  }
}

export function biometricMethodLabel(): string {
  if (!isDesktopShell()) return i18n.t("biometric.labelFingerprint");
  // The empty object stands in for an absent bridge: platform is then undefined and the generic
  // label is chosen.
  const { platform } = desktopBridge() ?? {};
  if (platform === "win32") return "Windows Hello";
  return platform === "darwin" ? "Touch ID" : i18n.t("biometric.labelGeneric");
}

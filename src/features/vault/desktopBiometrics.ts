/*
 * Keeps a secret in the desktop shell's store and ties it to a WebAuthn credential of the
 * machine's own authenticator. Enrolment creates the credential, then hands its id and the secret
 * to the store together. Reading goes the other way: it fetches the id, has the authenticator
 * verify the user for that credential, and then asks for the secret. The id travels as unpadded
 * base64url text, so the two converters at the end must stay exact inverses.
 */
import { base64ToBytes, bytesToBase64 } from "../../core/crypto/base64";
import { randomBytes } from "../../core/crypto/platformCrypto";
import { messageOf } from "../../core/format/messageOf";
import { desktopBridge } from "../../platform/desktopBridge";

export interface BiometricProbe {
  available: boolean;
  /** One line for support, shown while biometrics are unavailable. */
  diag: string;
}

/**
 * One minute, for enrolment and for reading alike.
 */
const PROMPT_TIMEOUT_MS = 60_000;
const UNAVAILABLE = "Biométrie indisponible sur cet appareil.";

/** The diagnostic line is for support: the tests in their order, each with its answer. */
export async function probeDesktopBiometrics(): Promise<BiometricProbe> {
  const bridge = desktopBridge();
  if (!bridge) return { available: false, diag: "desktop=false" };
  if (!bridge.bioSecretStore) return { available: false, diag: "desktop=true secretStore=absent" };
  try {
    // Storage is tested before the authenticator: a recognised user is of no use where the secret
    // can't be kept.
    if (!(await bridge.bioSecretStore.isAvailable())) {
      return { available: false, diag: "desktop=true secureStorage=unavailable" };
    }
  } catch (error) {
    const reason = messageOf(error);
    return { available: false, diag: `desktop=true secureStorage-error=${reason}` };
  }
  // This needs no catch of its own, since a failing authenticator test already answers false.
  const available = await hasPlatformAuthenticator();
  return { available, diag: `desktop=true secureStorage=ready authenticator=${available}` };
}

/** Windows Hello, Touch ID or their like, set up on this machine. */
async function hasPlatformAuthenticator(): Promise<boolean> {
  try {
    // With typeof, a missing global can be tested without raising a ReferenceError.
    if (typeof PublicKeyCredential === "undefined" || !navigator.credentials?.create) return false;
    return (await PublicKeyCredential.isUserVerifyingPlatformAuthenticatorAvailable()) === true;
  } catch {
    return false;
  }
}

export async function enrollDesktopBiometric(secret: string): Promise<void> {
  const store = desktopBridge()?.bioSecretStore;
  if (!store) throw new Error(UNAVAILABLE);
  // The credential is bound to the host localhost. Reading names no rpId, so the browser takes the
  // page's own host there, and the two must agree for the credential to be found.
  const credential = await navigator.credentials.create({
    publicKey: {
      challenge: randomBytes(32),
      rp: { id: "localhost", name: "Kestrovane" },
      user: { id: randomBytes(16), name: "kvn-vault", displayName: "Kestrovane — coffre" },
      pubKeyCredParams: [
        { type: "public-key", alg: -7 }, // ES256
        { type: "public-key", alg: -257 }, // RS256
      ],
      authenticatorSelection: {
        authenticatorAttachment: "platform",
        userVerification: "required",
        residentKey: "discouraged",
      },
      timeout: PROMPT_TIMEOUT_MS,
      attestation: "none",
    },
  });
  // A rejected prompt leaves the function above; null is the other empty outcome that the API
  // allows. Either way nothing has been stored yet.
  if (!credential) throw new Error("Configuration biométrique annulée.");
  const { rawId } = credential as PublicKeyCredential;
  await store.enroll(bytesToBase64Url(new Uint8Array(rawId)), secret);
}

/** Gives the secret only after the system has recognised the user. */
export async function readDesktopBiometricSecret(): Promise<string> {
  const store = desktopBridge()?.bioSecretStore;
  if (!store) throw new Error(UNAVAILABLE);
  const credentialId = await store.getCredentialId();
  // Without an id there is no credential to ask for, so this fails before any prompt opens.
  if (!credentialId) throw new Error("Aucune biométrie enrôlée sur cette machine.");
  // Naming the enrolled id keeps other credentials of the machine from answering, and required
  // verification asks for more than mere presence.
  const assertion = await navigator.credentials.get({
    publicKey: {
      challenge: randomBytes(32),
      allowCredentials: [{ type: "public-key", id: base64UrlToBytes(credentialId) }],
      userVerification: "required",
      timeout: PROMPT_TIMEOUT_MS,
    },
  });
  if (!assertion) throw new Error("Vérification biométrique annulée.");
  // Must stay below the assertion: a refusal leaves before this line, so the secret isn't fetched
  // for it.
  const secret = await store.getSecret();
  if (!secret) throw new Error("Secret biométrique introuvable.");
  return secret;
}

/** Never raises: without its wrap in the vault's header a secret that stays opens nothing. */
export async function clearDesktopBiometric(): Promise<void> {
  // When the bridge or its store is absent, the optional chain stops before both clear and catch,
  // and undefined is awaited.
  await desktopBridge()
    ?.bioSecretStore?.clear()
    .catch((error: unknown) => console.warn("[clearDesktopBiometric]", error));
}

/**
 * The bytes FB FF give "+/8=" in base64, and "-_8" here.
 */
function bytesToBase64Url(bytes: Uint8Array): string {
  return bytesToBase64(bytes).replaceAll("+", "-").replaceAll("/", "_").replace(/=+$/, "");
}

/**
 * Padding is restored up to the next multiple of four: "-_8" has three characters, so it is filled
 * to four and becomes "+/8=". A length that is already a multiple of four gets none.
 */
function base64UrlToBytes(text: string): Uint8Array<ArrayBuffer> {
  const base64 = text.replaceAll("-", "+").replaceAll("_", "/");
  return base64ToBytes(base64.padEnd(Math.ceil(base64.length / 4) * 4, "="));
}

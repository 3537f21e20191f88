/** What the phone's shell offers the page. */
export interface NativeBridge {
  /**
   * A bridge that is present isn't enough: shells.ts takes the platform for native only when this
   * answers true.
   */
  isNativePlatform: () => boolean;
  http: NativeHttp;
  files: NativeFiles;
  share: NativeShare;
  intents: NativeIntents;
  biometrics: NativeBiometrics;
  textRecognition: NativeTextRecognition;
}

/**
 * An answer such as 404 or 500 resolves like a success, so callers have to look at the status
 * themselves.
 */
interface NativeHttp {
  /** Raises only when no answer came. */
  request: (request: {
    url: string;
    method: string;
    headers?: Record<string, string>;
    params?: Record<string, string>;
    data?: unknown;
    connectTimeout?: number;
    readTimeout?: number;
    disableRedirects?: boolean;
    responseType?: "text" | "json";
  }) => Promise<{ status: number; data: unknown; headers: Record<string, string> }>;
}

interface NativeFiles {
  writeFile: (file: {
    path: string;
    /** Base64 */
    data: string;
    directory: "DOCUMENTS";
    recursive: boolean;
  }) => Promise<{ uri: string }>;
  /** Answers with the file's bytes in base64. */
  readFile: (file: { path: string }) => Promise<{ data: string }>;
}

interface NativeShare {
  /** Raises when the user closes the sheet. */
  share: (content: {
    title: string;
    text: string;
    url: string;
    dialogTitle: string;
  }) => Promise<void>;
}

/**
 * No field is certain to be there, so a reader has to cope with an intent that has no url.
 */
export interface ReceivedIntent {
  title?: string;
  url?: string;
  type?: string;
}

interface NativeIntents {
  /** The file that another application shared or opened with this one, if one waits. */
  checkReceived: () => Promise<ReceivedIntent | null>;
  /**
   * The listener receives nothing: it only learns that something came, and checkReceived hands
   * over the intent.
   */
  onReceived: (listener: () => void) => void;
}

interface NativeBiometrics {
  /**
   * Resolves to an object, which is truthy even when the answer is no: test its isAvailable field.
   */
  isAvailable: () => Promise<{ isAvailable: boolean; biometryType?: string | number }>;
  /** Raises when the user refuses or fails. */
  verify: (prompt: { reason: string; title: string; subtitle?: string }) => Promise<void>;
  getCredentials: (store: { server: string }) => Promise<{ username: string; password: string }>;
  setCredentials: (credentials: {
    server: string;
    username: string;
    password: string;
  }) => Promise<void>;
  deleteCredentials: (store: { server: string }) => Promise<void>;
}

interface NativeTextRecognition {
  recognize: (image: { base64: string }) => Promise<{ text: string }>;
}

/**
 * Undefined outside the phone's shell. It is looked up at each call, so a bridge set after this
 * module has loaded is still found.
 */
export function nativeBridge(): NativeBridge | undefined {
  return (globalThis as { kvnNative?: NativeBridge }).kvnNative;
}

/**
 * Gives the accessors below one clear error in place of a failed property read on undefined.
 */
function requireBridge(): NativeBridge {
  const bridge = nativeBridge();
  if (!bridge) throw new Error("Cette fonction n'existe que dans l'application mobile.");
  return bridge;
}

/**
 * These are functions so that importing the module raises nothing in a browser; only a call
 * without the bridge does.
 */
export const nativeHttp = () => requireBridge().http;
export const nativeFiles = () => requireBridge().files;
export const nativeShare = () => requireBridge().share;
export const nativeIntents = () => requireBridge().intents;
export const nativeBiometrics = () => requireBridge().biometrics;
export const nativeTextRecognition = () => requireBridge().textRecognition;

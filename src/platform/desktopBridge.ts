/** What the desktop shell offers the page; a shell may lack any of it. */
export interface DesktopBridge {
  /** The operating system: "win32", "darwin" on macOS, or another. */
  platform?: string;
  onOpenedFile?: (callback: (file: { name: string; dataBase64: string }) => void) => void;
  ensureFocus?: () => void;
  /** Given to the relay at its start: the documents that it keeps open to this page alone. */
  relaySecret?: string;
  bioSecretStore?: BioSecretStore;
}

/** Keeps the biometric secret in the system's own secure storage. */
interface BioSecretStore {
  isAvailable: () => Promise<boolean>;
  enroll: (credentialId: string, secret: string) => Promise<void>;
  getCredentialId: () => Promise<string | null>;
  getSecret: () => Promise<string | null>;
  clear: () => Promise<void>;
}

/** Names the shell's secret in the page's requests for documents. */
export const DESKTOP_SECRET_HEADER = "x-kvn-desktop-secret";

export function desktopBridge(): DesktopBridge | undefined {
  return (globalThis as { kvnDesktop?: DesktopBridge }).kvnDesktop;
}

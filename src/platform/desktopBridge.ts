/** What the desktop shell offers the page; a shell may lack any of it. */
export interface DesktopBridge {
  /** The operating system: "darwin" on macOS. */
  platform?: string;
  onOpenedFile?: (callback: (file: { name: string; dataBase64: string }) => void) => void;
  ensureFocus?: () => void;
  /** Keeps the biometric secret in the system's own store. */
  secretStore?: {
    isAvailable: () => Promise<boolean>;
    get: (name: string) => Promise<string | null>;
    set: (name: string, secret: string) => Promise<void>;
    delete: (name: string) => Promise<void>;
  };
}

export function desktopBridge(): DesktopBridge | undefined {
  return (globalThis as { kvnDesktop?: DesktopBridge }).kvnDesktop;
}

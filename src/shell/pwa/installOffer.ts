import { createStore } from "zustand/vanilla";

/** The browser's own prompt, held back until the user asks for it. */
export interface InstallOffer extends Event {
  prompt: () => Promise<unknown>;
  userChoice: Promise<{ outcome: "accepted" | "dismissed" }>;
}

interface InstallState {
  offer: InstallOffer | null;
  isInstalled: boolean;
}

export const installStore = createStore<InstallState>()(() => ({
  offer: null,
  isInstalled: false,
}));

/** From the start on: the browser makes its offer once, perhaps while the vault is locked. */
export function watchInstallOffer(): void {
  installStore.setState({ isInstalled: runsAsInstalledApp() });
  window.addEventListener("beforeinstallprompt", (event) => {
    event.preventDefault();
    installStore.setState({ offer: event as InstallOffer });
  });
  window.addEventListener("appinstalled", () => {
    installStore.setState({ offer: null, isInstalled: true });
  });
}

function runsAsInstalledApp(): boolean {
  const isIosStandalone = (navigator as { standalone?: boolean }).standalone === true;
  return isIosStandalone || matchMedia("(display-mode: standalone)").matches;
}

export async function acceptInstallOffer(offer: InstallOffer): Promise<void> {
  try {
    await offer.prompt();
    const { outcome } = await offer.userChoice;
    if (outcome === "accepted") installStore.setState({ isInstalled: true });
  } finally {
    installStore.setState({ offer: null }); // an offer can be used once
  }
}

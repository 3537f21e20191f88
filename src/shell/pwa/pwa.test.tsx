/*
 * Tests the installation banner against made-up beforeinstallprompt events and the state that
 * installStore shares with InstallPrompt. The watcher starts once, when the module loads, so an
 * event can be caught before anything is rendered. From there an offer goes through the store to
 * the banner, and a click uses it up or puts the banner away for good. Store and localStorage are
 * emptied before each test, because both outlive a single render.
 */
import { act, render, screen } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { beforeEach, expect, test, vi } from "vitest";
import { InstallPrompt } from "./InstallPrompt";
import { type InstallOffer, installStore, watchInstallOffer } from "./installOffer";

vi.stubGlobal("matchMedia", () => ({ matches: false }));
watchInstallOffer();

beforeEach(() => {
  localStorage.clear();
  installStore.setState({ offer: null, isInstalled: false });
  // Undoes the userAgent spy, so that no later test runs as an iPhone. The matchMedia stub is a
  // stubbed global, which this call leaves in place.
  vi.restoreAllMocks();
});

function offerInstallation(outcome: "accepted" | "dismissed") {
  const event = new Event("beforeinstallprompt", { cancelable: true });
  const offer = Object.assign(event, {
    prompt: vi.fn(async () => {}),
    userChoice: Promise.resolve({ outcome }),
  }) satisfies InstallOffer;
  act(() => void window.dispatchEvent(offer));
  return offer;
}

const banner = () => screen.queryByRole("region", { name: "Installer KVN comme une app" });
const press = (name: string) => userEvent.click(screen.getByRole("button", { name }));

test("an offer made before the application is shown is kept, and used once", async () => {
  const offer = offerInstallation("dismissed");
  expect(offer.defaultPrevented).toBe(true);
  render(<InstallPrompt />);
  await press("Installer");
  expect(offer.prompt).toHaveBeenCalledOnce();
  expect(banner()).toBeNull();

  // A used offer is gone from the banner, but a new event brings it back. This one is accepted, so
  // the third event must change nothing.
  offerInstallation("accepted");
  await press("Installer");
  offerInstallation("accepted");
  expect(banner()).toBeNull(); // installed by now
});

test("closed once, the banner stays away", async () => {
  offerInstallation("accepted");
  const { unmount } = render(<InstallPrompt />);
  await press("Plus tard");
  expect(banner()).toBeNull();
  unmount();
  render(<InstallPrompt />);
  expect(banner()).toBeNull();
  expect(localStorage.getItem("kvn:install-prompt-dismissed")).toBe("1");
});

test("without an offer only iOS shows the banner, with its instructions", async () => {
  const { unmount } = render(<InstallPrompt />);
  expect(banner()).toBeNull();
  unmount();

  vi.spyOn(navigator, "userAgent", "get").mockReturnValue("Mozilla/5.0 (iPhone; CPU iPhone OS 18)");
  render(<InstallPrompt />);
  expect(banner()).toHaveTextContent("sans la barre Safari");
  await press("Installer");
  expect(screen.getAllByRole("listitem")).toHaveLength(4);
  await press("Compris");
  expect(screen.queryByRole("dialog")).toBeNull();
});

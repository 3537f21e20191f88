// Finds the Chromium that the browser tests drive, and installs one by the system's usual means when there is none.
import { spawnSync } from "node:child_process";
import { existsSync } from "node:fs";
import { delimiter, join } from "node:path";

const COMMANDS = [
  "chromium",
  "chromium-browser",
  "google-chrome-stable",
  "google-chrome",
  "microsoft-edge",
];
const PLACES = [
  "/Applications/Chromium.app/Contents/MacOS/Chromium",
  "/Applications/Google Chrome.app/Contents/MacOS/Google Chrome",
  "C:\\Program Files\\Google\\Chrome\\Application\\chrome.exe",
  "C:\\Program Files (x86)\\Microsoft\\Edge\\Application\\msedge.exe",
];

export function findChromium() {
  // Taken as it is, without a look at whether the file exists.
  if (process.env.CHROMIUM_PATH) return process.env.CHROMIUM_PATH;
  // The order of PATH comes before that of COMMANDS: with `/a:/b`, `/a/microsoft-edge` is tried
  // before `/b/chromium`.
  const onPath = (process.env.PATH ?? "")
    .split(delimiter)
    .flatMap((folder) => COMMANDS.map((command) => join(folder, command)));
  return [...onPath, ...PLACES].find(existsSync);
}

/**
 * Gives the commands as argument lists, to be run in order; the apt index is refreshed before the
 * install that reads it.
 */
function installCommands() {
  if (process.platform === "darwin") return [["brew", "install", "--cask", "chromium"]];
  if (process.platform === "win32") return [["winget", "install", "--id", "Google.Chrome", "-e"]];
  const asRoot = process.getuid?.() === 0 ? [] : ["sudo"];
  if (existsSync("/usr/bin/apt-get")) {
    return [
      [...asRoot, "apt-get", "update", "-q"],
      [
        ...asRoot,
        "apt-get",
        "install",
        "-y",
        "-q",
        "--no-install-recommends",
        "chromium",
        "fonts-noto-color-emoji",
      ],
    ];
  }
  if (existsSync("/usr/bin/dnf")) return [[...asRoot, "dnf", "install", "-y", "chromium"]];
  if (existsSync("/usr/bin/pacman"))
    return [[...asRoot, "pacman", "-S", "--noconfirm", "chromium"]];
  // With an empty list nothing is run, and `ensureChromium` ends at its error message.
  return [];
}

/**
 * Callers get a path or the process ends, so they needn't check the result.
 */
export function ensureChromium() {
  const found = findChromium();
  if (found) return found;
  console.log("The browser tests need Chromium: installing it.");
  for (const [command, ...args] of installCommands()) {
    // The exit status isn't read: the second search decides whether the install worked.
    // `noninteractive` keeps Debian's package setup from stopping at a question.
    spawnSync(command, args, {
      stdio: ["ignore", "ignore", "inherit"],
      env: { ...process.env, DEBIAN_FRONTEND: "noninteractive" },
    });
  }
  const installed = findChromium();
  if (!installed) {
    console.error("No Chromium found. Install one, or name it in CHROMIUM_PATH.");
    process.exit(1);
  }
  return installed;
}

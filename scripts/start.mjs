// Builds the application when its sources have changed, starts its relay and opens it in the browser.
//   npm start      live market data
//   npm run demo   made-up market data, without any network
import { spawn, spawnSync } from "node:child_process";
import { existsSync, readdirSync, statSync } from "node:fs";
import { fileURLToPath } from "node:url";

const root = fileURLToPath(new URL("..", import.meta.url));
process.chdir(root);

const sample = process.argv.includes("--sample");
// Each mode has its own address: the browser keeps the data of each apart, so that
// made-up prices never reach the user's real portfolio.
const port = process.env.KVN_PORT ?? (sample ? "4518" : "4517");
const address = `http://localhost:${port}`;

function newestChange(path) {
  const stats = statSync(path);
  if (!stats.isDirectory()) return stats.mtimeMs;
  return Math.max(0, ...readdirSync(path).map((name) => newestChange(`${path}/${name}`)));
}

function isBuilt() {
  if (!existsSync("dist/index.html")) return false;
  const builtAt = statSync("dist/index.html").mtimeMs;
  const sources = ["src", "public", "index.html", "vite.config.ts", "package-lock.json"];
  return sources.filter(existsSync).every((path) => newestChange(path) < builtAt);
}

function openBrowser() {
  if (process.env.CI || process.argv.includes("--no-open")) return;
  const [command, ...args] = {
    darwin: ["open", address],
    win32: ["cmd", "/c", "start", "", address],
  }[process.platform] ?? ["xdg-open", address];
  spawn(command, args, { stdio: "ignore", detached: true })
    .on("error", () => {}) // no desktop here: the address stands in the console
    .unref();
}

async function runningRelay() {
  try {
    const answer = await fetch(`${address}/api/health`, { signal: AbortSignal.timeout(2000) });
    return answer.ok && (await answer.json()).name === "kestrovane";
  } catch {
    return false;
  }
}

if (await runningRelay()) {
  console.log(`Kestrovane is already running: ${address}`);
  openBrowser();
  process.exit(0);
}

if (!isBuilt()) {
  console.log("Building the application…");
  const build = spawnSync(
    process.execPath,
    ["node_modules/vite/bin/vite.js", "build", "--logLevel", "warn"],
    {
      stdio: "inherit",
    },
  );
  if (build.status !== 0) process.exit(build.status ?? 1);
}

const relay = spawn(
  process.execPath,
  ["--import", "tsx", "relay/main.ts", "--port", port, ...(sample ? ["--sample"] : [])],
  { stdio: "inherit" },
);
relay.on("exit", (code) => process.exit(code ?? 0));
for (const signal of ["SIGINT", "SIGTERM"]) process.on(signal, () => relay.kill(signal));

for (let attempt = 0; attempt < 100; attempt += 1) {
  if (await runningRelay()) {
    openBrowser();
    break;
  }
  await new Promise((resolve) => setTimeout(resolve, 100));
}

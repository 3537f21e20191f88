// Everything that must hold before a change lands, in the order in which it fails fastest.
import { spawnSync } from "node:child_process";

const STEPS = [
  ["Lint and format", ["node_modules/@biomejs/biome/bin/biome", "ci", "--diagnostic-level=warn"]],
  ["Types", ["node_modules/typescript/bin/tsc", "--noEmit"]],
  ["Unit tests", ["node_modules/vitest/vitest.mjs", "run"]],
  ["Build", ["node_modules/vite/bin/vite.js", "build", "--logLevel", "warn"]],
  ["Browser tests", ["scripts/e2e.mjs"]],
];

for (const [name, command] of STEPS) {
  const startedAt = Date.now();
  console.log(`\n▸ ${name}`);
  const { status } = spawnSync(process.execPath, command, { stdio: "inherit" });
  if (status !== 0) {
    console.error(`\n✗ ${name} failed`);
    process.exit(status ?? 1);
  }
  console.log(`✓ ${name} (${Math.round((Date.now() - startedAt) / 1000)} s)`);
}

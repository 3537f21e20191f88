import { execSync } from "node:child_process";
import tailwindcss from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { defineConfig } from "vite";

const RELAY_PORT = process.env.KVN_PORT ?? "4517";

function git(command: string, fallback: string): string {
  try {
    return execSync(`git ${command}`, { stdio: ["ignore", "pipe", "ignore"] })
      .toString()
      .trim();
  } catch {
    return fallback; // built from an archive, without its history
  }
}

export default defineConfig({
  base: "./",
  plugins: [react(), tailwindcss()],
  // The relay puts a fresh nonce in this place each time it serves the start page.
  html: { cspNonce: "__CSP_NONCE__" },
  define: {
    __BUILD_COMMIT__: JSON.stringify(git("rev-parse --short HEAD", "archive")),
    __BUILD_NUMBER__: JSON.stringify(git("rev-list --count HEAD", "0")),
    __BUILD_DATE__: JSON.stringify(git("log -1 --format=%cs", "")),
  },
  server: {
    port: 5173,
    proxy: { "/api": `http://127.0.0.1:${RELAY_PORT}` },
  },
  // No data: addresses: the page may load fonts from its own server only.
  build: { target: "es2022", chunkSizeWarningLimit: 900, assetsInlineLimit: 0 },
});

import { execSync } from "node:child_process";
import tailwindcss from "@tailwindcss/vite";
import react from "@vitejs/plugin-react";
import { defineConfig, type Plugin } from "vite";
import { VitePWA } from "vite-plugin-pwa";
import { credits } from "./scripts/credits.ts";

const RELAY_PORT = process.env.KVN_PORT ?? "4517";

/** The engine asks for its language data by their plain name, within a folder. */
const OCR_FILE_NAMES = "assets/ocr/[hash]/[name][extname]";

function git(command: string, fallback: string): string {
  try {
    return execSync(`git ${command}`, { stdio: ["ignore", "pipe", "ignore"] })
      .toString()
      .trim();
  } catch {
    return fallback; // built from an archive, without its history
  }
}

/** Most users read French: its texts come along with the main script instead of after it. */
function preloadFrench(): Plugin {
  return {
    name: "preload-french",
    transformIndexHtml: {
      order: "post",
      handler: (_, { bundle = {} }) =>
        Object.values(bundle)
          .filter(({ name }) => name === "fr")
          .map(({ fileName }) => ({
            tag: "link",
            attrs: { rel: "modulepreload", crossorigin: true, href: `./${fileName}` },
          })),
    },
  };
}

/** The web manifest, and the worker that keeps every file of the application for use without a network. */
function installableOffline() {
  const icon = (name: string, size: string, purpose: "any" | "maskable") => {
    return { src: `${name}-${size}.png`, sizes: size, type: "image/png", purpose };
  };
  return VitePWA({
    registerType: "prompt", // a reload under a half-filled form would lose it
    injectRegister: false,
    includeManifestIcons: false, // the worker's list has them already
    manifest: {
      name: "Kestrovane",
      short_name: "KVN",
      description:
        "Suivi de portefeuille boursier multi-comptes (PEA + CTO) avec analyses IA Claude.",
      id: "/",
      start_url: "/",
      scope: "/",
      display: "standalone",
      orientation: "portrait",
      background_color: "#1a1f2e",
      theme_color: "#1a1f2e",
      lang: "fr",
      categories: ["finance", "productivity"],
      icons: [
        icon("pwa", "192x192", "any"),
        icon("pwa", "512x512", "any"),
        icon("pwa-maskable", "192x192", "maskable"),
        icon("pwa-maskable", "512x512", "maskable"),
      ],
    },
    workbox: {
      globPatterns: ["**/*.{html,js,css,woff2,png,jpeg,webp,wasm,ttf}"],
      globIgnores: ["assets/ocr/**"], // many megabytes that few need: kept once they were fetched
      maximumFileSizeToCacheInBytes: 8 * 1024 * 1024,
      navigateFallbackDenylist: [/^\/api\//, /\.txt$/],
      clientsClaim: true,
      cleanupOutdatedCaches: true,
      inlineWorkboxRuntime: true,
      runtimeCaching: [
        {
          urlPattern: /\/ocr\//,
          handler: "CacheFirst",
          options: {
            cacheName: "ocr-assets-cache",
            cacheableResponse: { statuses: [0, 200] },
            expiration: { maxEntries: 10, maxAgeSeconds: 90 * 24 * 3600 },
          },
        },
      ],
    },
  });
}

export default defineConfig({
  base: "./",
  plugins: [react(), tailwindcss(), preloadFrench(), credits(), installableOffline()],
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
  // The worker that reads files loads the spreadsheet code only for a spreadsheet.
  worker: { format: "es" },
  build: {
    target: "es2022",
    chunkSizeWarningLimit: 900,
    assetsInlineLimit: 0, // the page may load fonts from its own server only, not from data: addresses
    // One file for all that every start needs: dozens of small ones would come later than it.
    rolldownOptions: {
      // Only functions of the PDF library that nobody calls would load them, and the worker would
      // fetch them for every user.
      external: ["html2canvas", "dompurify", "canvg"],
      output: {
        codeSplitting: { groups: [{ name: "start", tags: ["$initial"] }] },
        assetFileNames: ({ originalFileNames: [file = ""] }) =>
          file.includes("tesseract") ? OCR_FILE_NAMES : "assets/[name]-[hash][extname]",
      },
    },
  },
});

/*
 * A Vite plugin that credits the third-party packages of a build. It takes the folders from
 * package-lock.json and the details from each installed package's own package.json. The resulting
 * list feeds two outputs: a virtual module with entries and licence counts for the pages, and a
 * text file with the licence texts, emitted with the bundle.
 */
import { existsSync, readdirSync, readFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import type { Plugin } from "vite";

/** Development tools of which a part ends up in the built files: styles, page and offline worker. */
const ALSO_BUILT_IN = /^node_modules\/(tailwindcss|vite|workbox-[a-z-]+)$/;
const MODULE = "virtual:credits";
const NOTICES_FILE = "THIRD-PARTY-NOTICES.txt";
/**
 * Ends with a slash, so paths below are joined to it without one.
 */
const ROOT = fileURLToPath(new URL("..", import.meta.url));

interface Component {
  folder: string;
  name: string;
  version: string;
  license: string;
  repository?: string;
}

/** Tells the pages which components this build holds, and writes their licence texts beside them. */
export function credits(): Plugin {
  return {
    name: "credits",
    // The `\0` prefix is Rollup's convention for modules without a file; it keeps other plugins
    // from looking for one on disk. `load` answers to the prefixed id only.
    resolveId: (id) => (id === MODULE ? `\0${MODULE}` : undefined),
    load: (id) => (id === `\0${MODULE}` ? creditsModule(readComponents()) : undefined),
    generateBundle() {
      const source = readComponents()
        .map(noticeOf)
        .join(`\n${"-".repeat(78)}\n\n`);
      this.emitFile({ type: "asset", fileName: NOTICES_FILE, source });
    },
  };
}

function readComponents(): Component[] {
  const { packages } = readJson(`${ROOT}package-lock.json`) as {
    packages: Record<string, { dev?: boolean }>;
  };
  const found = new Map<string, Component>();
  for (const [folder, { dev }] of Object.entries(packages)) {
    // The lockfile lists the project itself under an empty key, which is skipped. Of the
    // development packages, `node_modules/vite` stays, while `node_modules/vitest` goes because
    // the pattern is anchored at its end.
    if (!folder || (dev && !ALSO_BUILT_IN.test(folder))) continue;
    const file = `${ROOT}${folder}/package.json`;
    if (!existsSync(file)) continue; // made for another system
    const { name, version, license, repository } = readJson(file);
    const address = webAddress(repository);
    // One version installed in two folders is credited once, with the later folder; two versions
    // of a package stay two entries.
    found.set(`${name}@${version}`, {
      folder,
      name: String(name),
      version: String(version),
      license: typeof license === "string" ? license : "?",
      ...(address && { repository: address }),
    });
  }
  // Numeric order puts 9.0.0 before 10.0.0, where plain text order would do the reverse.
  const compare = new Intl.Collator("en", { numeric: true }).compare;
  return [...found.values()].sort((a, b) =>
    a.name === b.name ? compare(a.version, b.version) : a.name < b.name ? -1 : 1,
  );
}

function readJson(file: string): Record<string, unknown> {
  return JSON.parse(readFileSync(file, "utf8"));
}

/** Packages name their repository as an object, an address of git's own, or `owner/name`. */
export function webAddress(repository: unknown): string | undefined {
  const named =
    typeof repository === "object" && repository && "url" in repository
      ? repository.url
      : repository;
  if (typeof named !== "string") return undefined;
  const address = named
    .replace(/^(github:)?([\w.-]+\/[\w.-]+)$/, "https://github.com/$2")
    .replace(/^git\+/, "")
    .replace(/^(git|ssh|http):\/\/(git@)?/, "https://")
    .replace(/^git@([^:]+):/, "https://$1/")
    .replace(/\.git$/, "");
  return address.startsWith("https://") ? address : undefined;
}

function creditsModule(components: readonly Component[]): string {
  const counts = new Map<string, number>();
  for (const { license } of components) counts.set(license, (counts.get(license) ?? 0) + 1);
  const licenseCounts = [...counts]
    .map(([license, count]) => ({ license, count }))
    .sort((a, b) => b.count - a.count);
  // The folder serves only to find licence files, so it stays out of what the pages receive.
  const entries = components.map(({ folder: _, ...entry }) => entry);
  return [
    `export const OPEN_SOURCE_CREDITS = ${JSON.stringify(entries)};`,
    `export const LICENSE_COUNTS = ${JSON.stringify(licenseCounts)};`,
    `export const CREDITS_TOTAL = ${entries.length};`,
  ].join("\n");
}

function noticeOf({ folder, name, version, license, repository }: Component): string {
  // Looks at files directly in the package folder, by the start of their name: `LICENSE-MIT`,
  // `Licence.txt` and `COPYING` all match.
  const texts = readdirSync(`${ROOT}${folder}`, { withFileTypes: true })
    .filter((file) => file.isFile() && /^(licen[cs]e|copying|notice)/i.test(file.name))
    .map((file) => readFileSync(`${ROOT}${folder}/${file.name}`, "utf8").trim());
  return `${[`${name} ${version}`, license, repository ?? "", ...texts].filter(Boolean).join("\n\n")}\n`;
}

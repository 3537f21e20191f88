// Takes the pictures of the help pages from the built application, with the demonstration's made-up portfolio.
//   npm run pictures                       builds, then takes all
//   node scripts/pictures.mjs 02-comptes   takes one again
import { spawn } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { fileURLToPath } from "node:url";
import { chromium } from "playwright-core";
import { ensureChromium } from "./chromium.mjs";

/**
 * One line for each picture: its name (chapter number and screen), the address, and, where
 * needed, `steps` (what is clicked before), `of` (the part to show; else the page beside the
 * navigation) and `height`. Steps run in both languages: find things by test id or position.
 */
const SHOTS = [
  { name: "02-comptes", address: "/comptes", height: 640 },
  { name: "03-cles-api", address: "/parametres?tab=api", height: 700 },
  { name: "04-synthese", address: "/synthese", height: 620 },
  {
    name: "05-analyse",
    address: "/decisions",
    height: 1168,
    steps: async (page) => {
      const boxes = page.locator("tbody").getByRole("checkbox");
      await boxes.nth(0).click();
      await boxes.nth(2).click();
    },
  },
  { name: "10-projection", address: "/projection", height: 965 },
  {
    name: "11-revenus-passifs",
    address: "/synthese",
    height: 720,
    steps: async (page) => {
      const card = page.locator("section:has(> header .lucide-coins)");
      await card.locator("h2 button").click();
      await card.evaluate((section) => {
        section.style.scrollMargin = "16px";
        section.scrollIntoView();
      });
    },
  },
  {
    name: "14-marches",
    address: "/marches",
    height: 850,
    steps: (page) => page.getByTestId("marches-toggle-fx").click(),
  },
  {
    name: "15-patrimoine-net",
    address: "/synthese",
    of: "section:has([data-testid=net-worth-card])",
  },
];

const LANGUAGES = { fr: "fr-FR", en: "en-GB" };
/** Leaves 860 px beside the navigation: about the width that the help page gives a picture. */
const PAGE_WIDTH = 1100;
const SCALE = 1.39;
const PORT = process.env.KVN_PORT ?? "4519";
const site = `http://localhost:${PORT}`;

process.chdir(fileURLToPath(new URL("..", import.meta.url)));
const wanted = process.argv.slice(2);
const shots = SHOTS.filter(({ name }) => wanted.length === 0 || wanted.includes(name));

const relay = spawn(
  process.execPath,
  ["--import", "tsx", "relay/main.ts", "--port", PORT, "--sample"],
  { stdio: ["ignore", "ignore", "inherit"] },
);
try {
  await answering(`${site}/api/health`);
  const browser = await chromium.launch({ executablePath: ensureChromium() });
  for (const language of Object.keys(LANGUAGES)) await takeAll(browser, language);
  await browser.close();
} finally {
  relay.kill();
}

async function takeAll(browser, language) {
  const context = await browser.newContext({
    locale: LANGUAGES[language],
    timezoneId: "Europe/Paris",
    viewport: { width: PAGE_WIDTH, height: 900 },
    deviceScaleFactor: SCALE,
    reducedMotion: "reduce",
    serviceWorkers: "block",
  });
  const page = await context.newPage();
  await page.addInitScript((langue) => {
    localStorage.setItem("kvn:settings", JSON.stringify({ wizardSeen: true, langue }));
  }, language);
  const folder = `docs/user/img/${language}`;
  mkdirSync(folder, { recursive: true });

  for (const { name, address, steps, of = "main", height = 700 } of shots) {
    // Each starts afresh: a reload leaves the demonstration.
    await page.goto("about:blank");
    await page.setViewportSize({ width: PAGE_WIDTH, height });
    await page.goto(`${site}/#/synthese`);
    await page
      .getByRole("button", { name: /portefeuille de démonstration|demo portfolio/i })
      .click();
    await page.getByTestId("net-worth-value").waitFor();
    await page.goto(`${site}/#${address}`);
    await page.waitForLoadState("networkidle");
    await steps?.(page);
    await page.mouse.move(0, 0); // no row stands out under the pointer
    await page.waitForTimeout(700); // charts draw themselves
    const png = await page.locator(of).first().screenshot({ animations: "disabled" });
    writeFileSync(`${folder}/${name}.webp`, await toWebp(context, png));
    console.log(`${folder}/${name}.webp`);
  }
  await context.close();
}

/** The browser has the encoder already. */
async function toWebp(context, png) {
  const page = await context.newPage();
  const encoded = await page.evaluate(
    async (source) => {
      const image = new Image();
      image.src = source;
      await image.decode();
      const canvas = document.createElement("canvas");
      canvas.width = image.width;
      canvas.height = image.height;
      canvas.getContext("2d").drawImage(image, 0, 0);
      return canvas.toDataURL("image/webp", 0.8);
    },
    `data:image/png;base64,${png.toString("base64")}`,
  );
  await page.close();
  return Buffer.from(encoded.split(",")[1], "base64");
}

async function answering(address) {
  for (let attempt = 0; attempt < 100; attempt += 1) {
    const answer = await fetch(address).catch(() => null);
    if (answer?.ok) return;
    await new Promise((resolve) => setTimeout(resolve, 200));
  }
  throw new Error(`Nothing answers at ${address}`);
}

import { existsSync, readdirSync, readFileSync } from "node:fs";
import { join, relative } from "node:path";
import { fileURLToPath } from "node:url";
import { expect, test } from "vitest";

type Texts = Map<string, unknown>;

const CATALOGUE_FOLDER = fileURLToPath(new URL(".", import.meta.url));
const SOURCE_FOLDER = fileURLToPath(new URL("..", import.meta.url));

function readTexts(language: "fr" | "en"): Texts {
  const texts: Texts = new Map();
  const collect = (node: unknown, key: string) => {
    if (typeof node !== "object" || node === null) texts.set(key, node);
    else for (const [name, child] of Object.entries(node)) collect(child, `${key}.${name}`);
  };
  const folder = join(CATALOGUE_FOLDER, language);
  for (const file of readdirSync(folder).filter((name) => name.endsWith(".json"))) {
    collect(JSON.parse(readFileSync(join(folder, file), "utf8")), file.slice(0, -".json".length));
  }
  return texts;
}

const french = readTexts("fr");
const english = readTexts("en");
const namespaces = new Set([...french.keys()].map((key) => key.split(".")[0]));

test("every catalogue file is part of its language", async () => {
  const { messagesFr } = await import("./fr");
  const { messagesEn } = await import("./en");
  expect(new Set(Object.keys(messagesFr))).toEqual(namespaces);
  expect(new Set(Object.keys(messagesEn))).toEqual(namespaces);
});

test("both languages hold the same keys, each with a text", () => {
  expect([...english.keys()].sort()).toEqual([...french.keys()].sort());
  const unwritten = (texts: Texts) =>
    [...texts].filter(([, text]) => typeof text !== "string").map(([key]) => key);
  expect({ fr: unwritten(french), en: unwritten(english) }).toEqual({ fr: [], en: [] });
});

test("both languages hold the same placeholders and tags", () => {
  const marks = (key: string, text: unknown) => {
    const found = String(text).match(/\{\{\w+\}\}|<\/?\w+ ?\/?>/g) ?? [];
    // "1 scheduled contribution" may write its number out.
    const free = key.endsWith("_one") ? "{{count}}" : "";
    return [...new Set(found)].filter((mark) => mark !== free).sort();
  };
  const differing = [...french]
    .map(([key, text]) => ({ key, fr: marks(key, text), en: marks(key, english.get(key)) }))
    .filter(({ fr, en }) => fr.join() !== en.join());
  expect(differing).toEqual([]);
});

test("no text repeats a tax rate that the user may change", () => {
  const rates = /\b(17[.,]2|12[.,]8)\s?%/;
  const fixed = [...french, ...english].filter(([, text]) => rates.test(String(text)));
  expect(fixed).toEqual([]);
});

test("a list of brokers leaves out none whose files are read", () => {
  const brokers =
    "Saxo,Trade Republic,DEGIRO,Fortuneo,Bourse Direct,Linxea,Interactive Brokers,Trading 212,Swissquote";
  const lists = [...french, ...english]
    .map(([key, text]) => ({ key, text: String(text) }))
    .filter(({ text }) => text.includes("Trade Republic, DEGIRO"));
  const missing = lists.flatMap(({ key, text }) =>
    brokers.split(",").flatMap((broker) => (text.includes(broker) ? [] : `${key}: ${broker}`)),
  );
  expect(lists).not.toEqual([]);
  expect(missing).toEqual([]);
});

test("every text that the code names exists", () => {
  const keys = [...french.keys()];
  const hasTextsUnder = (prefix: string) => keys.some((key) => key.startsWith(prefix));
  const exists = (key: string) =>
    french.has(key) ||
    (french.has(`${key}_one`) && french.has(`${key}_other`)) ||
    hasTextsUnder(`${key}.`); // a table may hold the common part of several keys

  const missing = sourceFiles().flatMap((path) =>
    namedKeys(path)
      .filter(({ key, isBeginning }) => !(isBeginning ? hasTextsUnder(key) : exists(key)))
      .map(({ key }) => `${relative(SOURCE_FOLDER, path)}: ${key}`),
  );
  expect(missing).toEqual([]);
});

test("no text is left over", () => {
  const named = sourceFiles().flatMap(namedKeys);
  // A rule for several subjects takes the name of the subject's texts alone.
  const subjects = sourceFiles().flatMap((path) =>
    [...readFileSync(path, "utf8").matchAll(/namespace: "(\w+)"/g)].map(([, name = ""]) => name),
  );
  const whole = new Set([
    ...subjects,
    ...named.flatMap(({ key, isBeginning }) => (isBeginning ? [] : [key])),
  ]);
  const patterns = [...new Set(sourceFiles().flatMap(completedKeys))].map(
    (pattern) => new RegExp(`^${pattern}(_one|_other)?$`),
  );
  const code = sourceFiles().map(codeOf).join("\n");
  // Whoever completes a key with several names at once has them written out somewhere.
  const isWritten = (part: string) => {
    const [first = "", second = ""] = part.split(".");
    return [`"${first}.${second}`, `\`${first}.$`].some((text) => code.includes(text));
  };
  const isCompleted = (pattern: RegExp, key: string) =>
    pattern
      .exec(key)
      ?.slice(1, -1)
      .every((part) => !part.includes(".") || isWritten(part));
  const isNamed = (key: string) => {
    const parts = key.replace(/_(one|other)$/, "").split(".");
    // A table may hold the common part of several keys.
    const isPart = parts.some((_, index) => whole.has(parts.slice(0, index + 1).join(".")));
    return isPart || patterns.some((pattern) => isCompleted(pattern, key));
  };
  expect([...french.keys()].filter((key) => !isNamed(key))).toEqual([]);
});

function sourceFiles(): string[] {
  return readdirSync(SOURCE_FOLDER, { recursive: true, encoding: "utf8" })
    .filter((path) => /\.tsx?$/.test(path) && !/\.test\.tsx?$/.test(path))
    .map((path) => join(SOURCE_FOLDER, path));
}

/** The texts that a file gives a name, such as the common part of its keys. */
function constantsOf(source: string): [name: string, value: string][] {
  return [...source.matchAll(/const (\w+) = "([\w.]+)";/g)].map(([, name = "", value = ""]) => [
    name,
    value,
  ]);
}

/** The same of another file, where this one takes them from there. */
function importedConstants(path: string, source: string): [name: string, value: string][] {
  const imports = source.matchAll(/import \{([^}]*\bTEXTS\b[^}]*)\} from "(\.[^"]+)"/g);
  return [...imports].flatMap(([, , from = ""]) => {
    const file = [".ts", ".tsx"].map((end) => join(path, "..", from + end)).find(existsSync);
    return file ? constantsOf(readFileSync(file, "utf8")) : [];
  });
}

/** Without comments, and with the common part of its keys in the place of its name. */
function codeOf(path: string): string {
  const source = readFileSync(path, "utf8");
  const constants = new Map([...importedConstants(path, source), ...constantsOf(source)]);
  return source
    .replace(/(?<=^|[\s{(])(\/\*[\s\S]*?\*\/|\/\/.*$)/gm, "")
    .replace(/\$\{(\w+)\}/g, (whole, name) => constants.get(name) ?? whole)
    .replace(/const (\w+) = "[\w.]+";/g, (whole, name, _, code) =>
      // The rest of the code names whole keys: not all that begin so are in use.
      code.match(new RegExp(`\\b${name}\\b`, "g"))?.length === 1 ? "" : whole,
    );
}

/** The keys that are completed at run time, as patterns. */
function completedKeys(path: string): string[] {
  const keys = codeOf(path).matchAll(/`((?:\w+|\$\{\w+\})\.(?:[\w.-]|\$\{[^{}]*\})*)`/g);
  return Array.from(keys, ([, key = ""]) =>
    key.replaceAll(".", "\\.").replace(/\$\{[^{}]*\}/g, "(.*?)"),
  );
}

/**
 * Every literal in the shape of a key counts, wherever it stands: many keys wait in
 * tables of labels. Of a key that is completed at run time only the beginning is known.
 */
function namedKeys(path: string): { key: string; isBeginning: boolean }[] {
  return [...codeOf(path).matchAll(/(["'`])(\w+\.[\w.-]*)(\1|\$\{)/g)]
    .map(([, , key = "", end]) => ({ key, isBeginning: end === "${" || key.endsWith(".") }))
    .filter(({ key }) => namespaces.has(key.split(".")[0]))
    .filter(({ key }) => french.has(key) || !isFileName(key));
}

function isFileName(name: string): boolean {
  return /\.(csv|ics|json|kvnbackup|md|pdf|png|txt|xlsx|zip)$/.test(name);
}

import { render, screen, waitFor } from "@testing-library/react";
import userEvent from "@testing-library/user-event";
import { MemoryRouter } from "react-router";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { clearErrorJournal, readErrorJournal } from "../../../core/errors/errorJournal";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { DEFAULT_SETTINGS } from "../../../core/settings/normalize";
import type { Settings } from "../../../core/settings/records";
import { storage } from "../../../core/storage/storage";
import { holdStoredDocuments } from "../../../testing/slowStorage";
import { ApiTab } from "./ApiTab";

function openTab(settings: Partial<Settings> = {}) {
  portfolioStore.setState({ settings: { ...DEFAULT_SETTINGS, ...settings } });
  render(
    <MemoryRouter>
      <ApiTab />
    </MemoryRouter>,
  );
}

const settings = () => portfolioStore.getState().settings;
const card = (name: RegExp) => screen.getByRole("button", { name });
const keyField = () => screen.getByRole("textbox", { name: /Clé API/ });

async function typeKey(provider: RegExp, key: string) {
  await userEvent.click(card(provider));
  await userEvent.click(await screen.findByRole("button", { name: /afficher/i }));
  await userEvent.type(keyField(), key);
  await userEvent.click(screen.getByRole("button", { name: /activer/i }));
}

beforeEach(() => {
  portfolioStore.setState({ _settingsLoaded: true, error: null });
});

afterEach(() => {
  vi.restoreAllMocks();
});

test("a key saved while the settings still load keeps those of the other providers", async () => {
  const { answer } = holdStoredDocuments({
    settings: { autoUpdateAuLancement: false, apiKeys: { groq: "gsk-old" } },
  });
  portfolioStore.setState({ _settingsLoaded: false });
  openTab();
  await typeKey(/^🌈 Gemini/, "AIza-new");
  answer();
  expect(await screen.findByText("Clé Gemini (Google) enregistrée ✓")).toBeVisible();
  expect(settings().apiKeys).toEqual({ groq: "gsk-old", gemini: "AIza-new" });
});

test("a provider with a key is chosen by a click, one without only by saving its key", async () => {
  openTab({ aiProvider: "groq", apiKeys: { groq: "gsk", mistral: "key" } });
  await userEvent.click(card(/^🇪🇺 Mistral/));
  expect(card(/^🇪🇺 Mistral/)).toHaveAttribute("aria-pressed", "true");
  expect(screen.queryByRole("dialog")).toBeNull();

  await typeKey(/^🟣 Claude/, "sk-ant-new");
  expect(await screen.findByRole("status")).toHaveTextContent("Clé Claude (Anthropic) enregistrée");
  expect(settings()).toMatchObject({
    aiProvider: "anthropic",
    apiKeys: { groq: "gsk", mistral: "key", anthropic: "sk-ant-new" },
    apiKeyAnthropic: "sk-ant-new",
  });
  expect(screen.getByText(/Consommation API Claude/)).toBeVisible();
});

test("an emptied key wins over the one of the older form", () => {
  openTab({ apiKeys: { anthropic: "" }, apiKeyAnthropic: "sk-ant-old" });
  expect(card(/^🟣 Claude/)).toHaveAccessibleDescription(/à configurer/);
  expect(screen.queryByRole("button", { name: /Modifier la clé/ })).toBeNull();
});

test.each([
  {
    name: "unread settings",
    fail: () => {
      vi.spyOn(storage, "load").mockRejectedValue(new Error("backend injoignable"));
      portfolioStore.setState({ _settingsLoaded: false });
    },
    reason: /^Impossible d'enregistrer/,
    noted: 0,
  },
  {
    name: "a failed write",
    fail: () => vi.spyOn(storage, "change").mockRejectedValue(new Error("disque plein")),
    reason: /disque plein/,
    noted: 1,
  },
])("$name: the key stays in the dialog, with the reason", async ({ fail, reason, noted }) => {
  clearErrorJournal();
  for (const level of ["warn", "error"] as const) vi.spyOn(console, level).mockReturnValue();
  openTab();
  fail();
  await typeKey(/^🌈 Gemini/, "AIza-new");
  expect(await screen.findByRole("alert")).toHaveTextContent(reason);
  expect(keyField()).toHaveValue("AIza-new");
  expect(screen.getByRole("button", { name: /activer|mettre à jour/i })).toBeEnabled();
  expect(readErrorJournal()).toHaveLength(noted);
});

test.each([
  { answer: new Response('{"choices":[]}'), told: /Ollama répond ✓ : modèle llama3\.3 chargé/ },
  {
    answer: new Response('{"error":{"message":"model not found"}}', { status: 500 }),
    told: /non installé localement.*ollama pull llama3\.3.*HTTP 404/,
  },
  {
    answer: new Response("model requires more system memory", { status: 500 }),
    told: /manque de mémoire.*Choisissez un modèle plus léger/,
  },
  {
    answer: new Response('{"error":{"message":"bad template"}}', { status: 400 }),
    told: /HTTP 400.*Détail Ollama : bad template/,
  },
  {
    answer: new TypeError("Failed to fetch"),
    told: /Impossible de joindre.*OLLAMA_ORIGINS="http:\/\/localhost.*Failed to fetch/,
  },
])("a model server of the user's own is asked by the page itself: $told", async (own) => {
  const asked = vi.spyOn(globalThis, "fetch").mockImplementation(async (address) => {
    if (String(address) !== "http://192.168.1.50:11434/v1/chat/completions") {
      return new Response('{"ok":true,"modeles":[]}');
    }
    if (own.answer instanceof Error) throw own.answer;
    return own.answer;
  });
  openTab();
  await userEvent.click(card(/^🦙 Ollama/));
  await userEvent.type(
    await screen.findByRole("textbox", { name: /Adresse du serveur/ }),
    "http://192.168.1.50:11434/",
  );
  await userEvent.click(screen.getByRole("button", { name: "Vérifier la connexion" }));
  await waitFor(() => expect(screen.getByRole("dialog")).toHaveTextContent(own.told));
  expect(asked.mock.calls.filter(([address]) => /test-key/.test(String(address)))).toEqual([]);
});

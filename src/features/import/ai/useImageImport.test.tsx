/*
 * Drives the import hook with a stubbed relay, from adding files through the analysis to saved
 * positions. The relay's answers are set per test, so what is checked is how the hook merges the
 * two requests, reports a failed half and matches read rows with held positions. The portfolio
 * store is shared by the tests, so each of them sets the accounts and settings that it needs
 * before it renders the hook.
 */
import { act, renderHook, waitFor } from "@testing-library/react";
import { expect, test, vi } from "vitest";
import { portfolioStore } from "../../../core/portfolio/portfolioStore";
import { DEFAULT_SETTINGS } from "../../../core/settings/normalize";
import { relay } from "../../../platform/relayClient";
import { account } from "../../../testing/accounts";
import { installLocalStorage } from "../../../testing/browserStorage";
import { position } from "../../../testing/positions";
import { useImageImport } from "./useImageImport";

// The "picture" below is a file with the single letter b, which can't be decoded, so compression
// is replaced while the module's other exports stay real.
vi.mock(import("./pictures"), async (importOriginal) => ({
  ...(await importOriginal()),
  compressImage: async () => {
    return { dataUrl: "data:,", originalSize: 1, compressedSize: 1, width: 1, height: 1 };
  },
}));

test("positions of the pictures alone never pass for all: the unread document is named with its reason", async () => {
  portfolioStore.setState({
    settings: { ...DEFAULT_SETTINGS, aiProvider: "mistral", apiKeys: { mistral: "key" } },
    accounts: [account("pea")],
  });
  // The path tells the two requests apart: the text route fails with a reason and the other one
  // answers with a position.
  vi.spyOn(relay, "post").mockImplementation(async (path) =>
    path.endsWith("from-text")
      ? { success: false, error: "La demande est trop longue pour m." }
      : { success: true, positions: [{ ticker: "TTE.PA", nom: "TotalEnergies" }] },
  );
  const { result } = renderHook(() => useImageImport());
  const files = [new File(["a"], "a.txt"), new File(["b"], "b.png", { type: "image/png" })];
  await act(() => result.current.addImportFiles(files));
  // The promise is dropped by void, so act doesn't wait for the analysis; waitFor does that by
  // polling the proposal.
  act(() => void result.current.runAiAnalysis());
  await waitFor(() => expect(result.current.proposal?.rows).toHaveLength(1));
  expect(result.current.error).toMatch(/manquent ici.*trop longue pour m/);

  // Going back must also clear the message, which spoke of the proposal just left.
  act(() => result.current.backToFiles());
  expect(result.current.error).toBe("");
});

test("the next month's pictures update a line that they call otherwise", async () => {
  installLocalStorage();
  const held = { ticker: "MC.PA", nom: "LVMH", quantite: 50, compteId: "pea" };
  portfolioStore.setState({
    hydrated: true,
    settings: { ...DEFAULT_SETTINGS, aiProvider: "mistral", apiKeys: { mistral: "key" } },
    accounts: [account("pea", { type: "pea" })],
    positions: [position(held)],
  });
  // The answer names the line LVMH, while the store holds it as MC.PA, and gives its figures as
  // text: "52 titres" and "600 €" must end up as 52 and 600 on the held line, with no second line
  // beside it.
  const read = { ticker: "LVMH", nom: "LVMH Moët Hennessy", quantite: "52 titres" };
  vi.spyOn(relay, "post").mockResolvedValue({
    success: true,
    positions: [{ ...read, prixRevient: "600 €", devise: "EUR", compte: "PEA" }],
  });
  const { result } = renderHook(() => useImageImport());
  await act(() => result.current.addImportFiles([new File(["a"], "a.txt")]));
  act(() => void result.current.runAiAnalysis());
  await waitFor(() => expect(result.current.proposal?.rows).toHaveLength(1));
  act(() => void result.current.importSelectedPositions());
  await waitFor(() => expect(result.current.importedCount).toBe(1));
  expect(portfolioStore.getState().positions).toMatchObject([
    { ticker: "MC.PA", quantite: 52, prixRevient: 600 },
  ]);
});

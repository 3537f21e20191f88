import { expect, test, vi } from "vitest";
import { searchTickers } from "../../../core/market/marketData";
import { propose } from "./proposedSymbols";

vi.mock("../../../core/market/marketData", () => ({ searchTickers: vi.fn() }));

const listing = (ticker: string, nom: string) => {
  return { ticker, nom, exchange: null, type: "EQUITY", industry: null };
};

test.each([
  ["L'Oréal", "OR.PA"],
  ["L'ORÉAL PRIME 2027", "OR.PA"],
  ["Oréale Mines", undefined],
  ["Unknown", undefined],
])("%s is proposed as %s", async (name, expected) => {
  vi.mocked(searchTickers).mockImplementation(async (query) => {
    const isFound = ["L'Oréal", "L'ORÉAL", "Oréale"].includes(query);
    const results = [listing("LRLCY", "L'Oréal ADR"), listing("OR.PA", "L'Oréal S.A.")];
    return { results: isFound ? results : [], query, rewrites: [] };
  });
  const proposal = await propose({ ticker: "X", name, currency: "EUR" });
  expect(proposal.chosen).toBe(expected);
});

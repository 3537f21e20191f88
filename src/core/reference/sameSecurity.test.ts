/*
 * Checks whether two names mean one security, asking in both orders because the answer must not
 * depend on which comes first.
 */
import { expect, test } from "vitest";
import { isSameSecurity } from "./securities";

test.each([
  ["an import's ticker and the user's", "TTE.PA EUR", "tte EUR", true],
  ["two banks", "SAN.PA EUR", "SAN.MC EUR", false],
  ["a French gas company and an American software maker", "AI.PA EUR", "AI USD", false],
  ["the suffix tells a currency that isn't given", "AI.PA", "AI USD", false],
  ["an unknown currency tells nothing apart", "AI.PA", "AI", true],
  ["one ticker in whatever currency it was paid", "NVDA EUR", "NVDA USD", true],
])("%s", (_name, one, other, isSame) => {
  const named = (text: string) => {
    // "AI.PA EUR" gives a ticker and a currency; "AI.PA" alone leaves devise undefined, which
    // stands for a currency nobody knows.
    const [ticker = "", devise] = text.split(" ");
    return { ticker, devise };
  };
  const [a, b] = [named(one), named(other)];
  expect(isSameSecurity(a, b)).toBe(isSame);
  expect(isSameSecurity(b, a)).toBe(isSame);
});

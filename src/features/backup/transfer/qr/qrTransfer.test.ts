/*
 * Follows a portfolio from one device to the other: stored, made into a snapshot, encrypted into
 * codes, drawn and read as pictures, collected in a series, and restored. Further tests take
 * single stages: costs that are unknown, the cut in the reconciliation history, what is left out
 * when space runs short, and the refusal of bad codes and series. Storage is set up anew before
 * each test, and the first test does so once more halfway to become the receiving device.
 */
import { encodeQR } from "qr";
import decodeQR from "qr/decode.js";
import { beforeEach, describe, expect, test, vi } from "vitest";
import { hasKnownContributions } from "../../../../core/accounts/rules";
import { bytesToBase64 } from "../../../../core/crypto/base64";
import { encryptBytesWithPin } from "../../../../core/crypto/pinContainer";
import { readPortfolio } from "../../../../core/portfolio/documents/readDocument";
import { withSaid } from "../../../../core/portfolio/lines/saidOfLine";
import type { Position } from "../../../../core/portfolio/records";
import { storage } from "../../../../core/storage/storage";
import { deriveEffectivePositions } from "../../../../core/valuation/effectivePositions";
import { MAX_PACKET_BYTES } from "../../../../platform/localNetwork";
import { installLocalStorage } from "../../../../testing/browserStorage";
import { buy, cash } from "../../../../testing/entries";
import { holdings } from "../../../../testing/holdings";
import { position } from "../../../../testing/positions";
import { validateBackup } from "../../backupFile";
import { restoreBackup } from "../../restoreBackup";
import { exportSnapshot, isSnapshotBackup } from "./compactSnapshot";
import { gzipText } from "./gzip";
import {
  assembleQrChunks,
  encryptAndChunk,
  packQrBinary,
  parseQrChunk,
  type QrChunk,
} from "./qrPayload";
import { slimReconciliationHistory } from "./recentMonths";
import { isComplete, type ScannedSeries, withScannedText } from "./scannedSeries";
import { snapshotInCodes } from "./snapshotInCodes";

const PIN = "012345";

// The log is muted because slimReconciliationHistory writes a line whenever it leaves months out.
beforeEach(() => {
  installLocalStorage();
  vi.spyOn(console, "info").mockImplementation(() => {});
});

const account = (id: string, type: string, liquidites: number, fields = {}) => ({
  id,
  type,
  label: id,
  currency: "EUR",
  liquidites,
  apportsNets: liquidites,
  createdAt: "2020-01-01",
  ownerId: "moi",
  ...fields,
});
/**
 * 3 shares at 10 are deliberately not what the journal of the first test gives, so the result
 * shows which of the two was sent.
 */
const line = (ticker: string, compteId: string, fields = {}) =>
  position({ ticker, quantite: 3, prixRevient: 10, stopLoss: 8, compteId, ...fields });

/** What a camera makes of the code that carries the text. */
function throughCamera(text: string): string {
  // One true or false for each module, true where it is dark, with the white margin included.
  const modules = encodeQR(text, "raw", { ecc: "medium", border: 4 });
  const scale = 4;
  const side = modules.length * scale;
  // Four bytes a pixel, all at 255: an opaque white picture.
  const data = new Uint8Array(side * side * 4).fill(255);
  for (let pixel = 0; pixel < side * side; pixel += 1) {
    // Each module covers 4 by 4 pixels. In a picture 100 wide, pixel 1234 lies in pixel row 12 and
    // column 34, so in module row 3 and column 8. Only its three colour bytes are blackened, as
    // the fourth is the opacity.
    const row = modules[Math.floor(pixel / side / scale)];
    if (row?.[Math.floor((pixel % side) / scale)]) data.fill(0, pixel * 4, pixel * 4 + 3);
  }
  return decodeQR({ width: side, height: side, data });
}

/**
 * The start value is passed even when it is undefined. Without it, reduce would take the first
 * text for the series.
 */
const scan = (texts: string[], series?: ScannedSeries) =>
  texts.reduce<ScannedSeries | undefined>(withScannedText, series);

test("a portfolio goes through the codes, and the journal of the other device goes", async () => {
  await storage.save("portfolio", {
    positions: [
      line("OWN.PA", "pea-default", { coursManuel: 12, id: "x" }),
      line("TTE.PA", "pea-default", { nom: "TotalEnergies" }),
      line("GONE.PA", "old"),
      ...Array.from({ length: 20 }, (_, index) => line(`L${index * 7919}.PA`, "av")),
    ],
    accounts: [
      account("pea-default", "pea", 1),
      account("av", "av", 2500),
      account("old", "cto", 70, { archivedAt: "2025-01-01" }),
    ],
    liquidites: { PEA: 1, CTO: 0 },
    marketSymbols: { FR0000120271: "TTE.PA" },
  });
  await storage.save("transactions", [cash("CASH_DEPOSIT", 1500), buy(10, 500)]);
  await storage.save("wealth_items", [{ id: "house" }]);

  const texts = await encryptAndChunk(JSON.stringify(await exportSnapshot()), PIN);
  const read = texts.map(throughCamera);
  const [first = "", ...others] = read;
  // A foreign code comes first and changes nothing. reverse() turns the array round in place, so
  // the other codes pass twice in descending order, and the first code arrives last.
  const series = scan(["https://example.org", ...others.reverse(), ...others, first]);
  expect(series && isComplete(series)).toBe(true);
  const chunks = [...(series?.chunks.values() ?? [])];
  await expect(assembleQrChunks(chunks, "012346")).rejects.toThrow("PIN incorrect ou QR corrompu.");
  const backup = validateBackup(JSON.parse(await assembleQrChunks(chunks, PIN)));
  expect(isSnapshotBackup(backup)).toBe(true);

  // From here on the storage plays the receiving device, which has a journal of its own that must
  // be gone in the end.
  installLocalStorage();
  await storage.save("transactions", ["own"]);
  const pass = await storage.holdWrites();
  await restoreBackup(backup, pass);
  pass.release();
  const { positions, accounts } = readPortfolio(await storage.load("portfolio")).document;
  const tickers = positions.map(({ ticker }) => ticker);
  // Two lines of the first account and 20 of the second. The one in the archived account stays
  // behind.
  expect(tickers).toHaveLength(22);
  expect(tickers).not.toContain("GONE.PA");
  // The journal of the sender counts its shares and cash, and each account keeps its own.
  expect(positions.find(({ ticker }) => ticker === "TTE.PA")).toMatchObject({
    nom: "TotalEnergies",
    quantite: 10,
    prixRevient: 50,
  });
  expect(positions.find(({ ticker }) => ticker === "OWN.PA")).toMatchObject({ coursManuel: 12 });
  // 1500 paid in less 500 for the shares leaves 1000, in place of the stored 1. The second account
  // has no journal entries and keeps its 2500.
  expect(accounts.map(({ id, liquidites }) => [id, liquidites])).toEqual([
    ["pea-default", 1000],
    ["av", 2500],
  ]);
  expect(await storage.load("wealth_items")).toEqual([{ id: "house" }]);
  expect(await storage.load("transactions")).toBeNull();
});

// The journal holds shares received without a cost. The snapshot has to carry that gap along, as a
// cost of 0 would show up as a gain.
test("a cost that nobody has told isn't known on the other device either", async () => {
  const received = { ticker: "MC.PA", isReceived: true, isCostUnknown: true };
  await storage.save("portfolio", { accounts: [account("pea-default", "pea", 0)] });
  await storage.save("transactions", [cash("CASH_DEPOSIT", 1500), buy(10, 0, received)]);
  const { portfolio } = JSON.parse(JSON.stringify(await exportSnapshot()));
  const { document } = readPortfolio(portfolio);
  expect(document.accounts.map(hasKnownContributions)).toEqual([false]);
  // With a journal of its own, too, until the user says what they have cost.
  for (const told of [[], [buy(1, 50)]]) {
    // Null stands for an unknown cost, so that it can't be mistaken for a cost of 0.
    const costs = (positions: Position[]) =>
      deriveEffectivePositions(holdings({ ...document, positions, told }))
        .filter(({ ticker }) => ticker === "MC.PA")
        .map(({ prixRevient, isCostUnknown = false }) => (isCostUnknown ? null : prixRevient));
    expect(costs(document.positions)).toEqual([null]);
    // The user states the cost by hand, and it has to count in both rounds, with and without a
    // journal.
    const edited = document.positions.map((held) =>
      withSaid(held, { date: "2999-01-01", prixRevient: 500 }),
    );
    expect(costs(edited)).toEqual([500]);
  }
});

test("the first month that goes along opens with what was cleared, and waits for the rest", () => {
  const entry = (id: string, amount: number, pointed: boolean) => ({ id, amount, pointed });
  const month = (accountId: string, name: string, ...entries: object[]) => ({
    accountId,
    month: name,
    openingBalance: 100,
    entries,
  });
  // Out of order on purpose. Sorted, the first account has four months, and keeping one would
  // start at the look ahead; the current month caps that, so the start is March, and January and
  // February are left out.
  const months = [
    month("a", "2026-03", entry("tpl:1", 5, false)),
    month("a", "2026-01", entry("tpl:1", 10, true), entry("tpl:2", -3, false)),
    month("a", "2026-02", entry("tpl:1", 20, true), entry("tpl:2", -4, false)),
    month("a", "2999-01"), // a look ahead
    month("b", "2026-01"),
    { note: "?" },
  ];
  // The second item lacks a creation date and its account has a single month, so both must come
  // through untouched.
  const items = [{ id: "a", createdAt: "2026-01-01" }, { id: "b" }];
  const startOf = (withPendingSummedUp: boolean) => {
    const sent = slimReconciliationHistory({ months }, items, { months: 1, withPendingSummedUp });
    expect(sent.wealth_items).toMatchObject([{ reconcileStartMonth: "2026-03" }, { id: "b" }]);
    expect(sent.reconciliation).toMatchObject({
      months: [{ month: "2026-03" }, { month: "2999-01" }, { accountId: "b" }, { note: "?" }],
    });
    return (sent.reconciliation as { months: unknown[] }).months[0];
  };
  // 100 at the start plus the cleared 10 and 20 make 130. Both open entries had the same id, so
  // the month goes in front to keep them apart.
  expect(startOf(false)).toMatchObject({
    openingBalance: 130,
    entries: [
      { id: "2026-01:tpl:2", amount: -3, source: "manual" },
      { id: "2026-02:tpl:2", amount: -4, source: "manual" },
      { id: "tpl:1", amount: 5 },
    ],
  });
  // The same two open entries as one amount: -3 and -4 make -7. The second entry is the month's
  // own.
  expect(startOf(true)).toMatchObject({ openingBalance: 130, entries: [{ amount: -7 }, {}] });
});

test("what doesn't fit into the codes is left out in its order, and told", async () => {
  // Random bytes, because gzip can't shrink them below their real size. That makes the size of the
  // codes predictable.
  const noise = (length: number) => bytesToBase64(crypto.getRandomValues(new Uint8Array(length)));
  // The names alone hold 230 × 15 = 3450 random bytes, which fit into a record of 6000. The random
  // euro costs are what takes it over the limit.
  const foreign = Array.from({ length: 230 }, (_, index) =>
    line(`L${index}`, "cto-default", {
      nom: noise(15),
      devise: "USD",
      prixRevientEurHistorique: 10 + Math.random(),
    }),
  );
  const send = async (positions: object[]) => {
    await storage.save("portfolio", { positions });
    const { leftOut, snapshot } = await snapshotInCodes(PIN);
    return { leftOut, positions: (snapshot.portfolio as { positions: object[] }).positions };
  };
  expect((await send(foreign.slice(0, 10))).leftOut).toEqual([]);
  const large = await send(foreign);
  // Dropping the euro costs was enough, so the later steps weren't tried, and no line was lost.
  expect(large.leftOut).toEqual(["euroCosts"]);
  expect(large.positions).toHaveLength(230);
});

test("a portfolio too large for the codes is refused with its size", async () => {
  // 7000 bytes that don't compress come to over 9300 characters in base64, against the 8000 that
  // 16 codes hold.
  const noise = bytesToBase64(crypto.getRandomValues(new Uint8Array(7000)));
  await expect(encryptAndChunk(noise, PIN)).rejects.toMatchObject({
    name: "QRPayloadTooLargeError",
    limitChars: 8000,
    message: expect.stringMatching(/^Payload trop volumineux pour un transfert QR \(9\d{3} > 8000/),
  });
});

describe("what the camera reads", () => {
  test.each([
    ["OTHER:M:2:00:x", "préfixe KVNv3 manquant"],
    ["KVNv3:M:2:00", "header incomplet (4 segments"],
    ["KVNv3:m:2:00:x", 'mode "m" non supporté'],
    ["KVNv3:M:two:00:x", "non numériques (total=two, index=00)"],
    ["KVNv3:M:0:00:x", "incohérents (total=0, index=0)"],
    ["KVNv3:M:2:02:x", "incohérents (total=2, index=2)"],
  ])("%s is refused by name, and silently while scanning", (text, reason) => {
    // parseQrChunk says what is wrong, whereas withScannedText swallows it: a camera sees many
    // codes, and a stray one must not stop the scan.
    expect(() => parseQrChunk(text)).toThrow(`QR code non reconnu : `);
    expect(() => parseQrChunk(text)).toThrow(reason);
    expect(withScannedText(undefined, text)).toBeUndefined();
  });

  test("a series of another length starts again, one of absurd length is ignored", () => {
    // The third text has blanks around it and an index without its leading zero, and counts all
    // the same.
    const three = scan(["KVNv3:M:5:00:a", "KVNv3:M:5:01:b", " KVNv3:M:5:3:c\n"]);
    expect(three?.chunks.size).toBe(3);
    // The very same object comes back, not a copy.
    expect(withScannedText(three, "KVNv3:M:1000:07:x")).toBe(three);
    // Codes with another total belong to new codes, whose pieces can't be mixed with the old, so
    // just the newest remains.
    const restarted = withScannedText(three, "KVNv3:M:4:02:d");
    expect(restarted).toMatchObject({ total: 4, chunks: new Map([[2, { payload: "d" }]]) });
  });
});

describe("an unusable series is refused", () => {
  const chunk = (index: number, payload: string, total = 1): QrChunk => ({ total, index, payload });
  // Zeros after the version byte. At 60 bytes it is long enough to be unpacked, so version 1 gets
  // as far as the decryption and fails there.
  const record = (version: number, length = 60) =>
    bytesToBase64(new Uint8Array(length).fill(version, 0, 1));
  // The chunks are made by hand, past parseQrChunk, so each case reaches the check in
  // assembleQrChunks that it is meant for. The cases follow the order of those checks.
  test.each([
    ["nothing", [], "aucun chunk reçu"],
    ["two lengths", [chunk(0, "a", 2), chunk(1, "b", 3)], "totaux différents"],
    ["one missing", [chunk(0, "a", 2)], "chunks manquants (1/2 reçus)"],
    ["one twice", [0, 2, 0].map((i) => chunk(i, "a", 3)), "(index 1 attendu, reçu 0)"],
    ["no base64", [chunk(0, "*")], "base64 corrompu"],
    ["a cut record", [chunk(0, record(1, 20))], "trop court (20 < 29 bytes)"],
    ["a newer record", [chunk(0, record(2))], "version binaire interne inconnue (2)"],
    ["noise", [chunk(0, record(1))], "PIN incorrect ou QR corrompu."],
  ])("%s", async (_, chunks, reason) => {
    await expect(assembleQrChunks(chunks, PIN)).rejects.toThrow(reason);
  });

  test("a text that unpacks to more than any backup", async () => {
    // So many equal characters compress to very little, so the size shows only on unpacking. One
    // chunk may carry it all, as assembleQrChunks doesn't limit the length of a payload.
    const sealed = await encryptBytesWithPin(await gzipText(" ".repeat(MAX_PACKET_BYTES + 1)), PIN);
    const chunks = [chunk(0, bytesToBase64(packQrBinary(sealed)))];
    await expect(assembleQrChunks(chunks, PIN)).rejects.toThrow("contenu trop volumineux");
  });
});

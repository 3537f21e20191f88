/*
 * Checks readSectorMetal against made-up closes whose changes can be worked out by hand.
 */
import { expect, test } from "vitest";
import { readSectorMetal } from "./sectorMetals";

/** One close a day up to 21 December 2026: 100, and 110 on the last day. */
const closes = (days: number) => async () =>
  Array.from({ length: days }, (_, index) => ({
    date: new Date(Date.UTC(2026, 11, 22 - days + index)).toISOString().slice(0, 10),
    prix: index === days - 1 ? 110 : 100,
  }));

// Of the last 50 closes 49 are 100 and one is 110, so their average is 5010 / 50 = 100.2. Sixty
// closes are too few for the average of 200.
test("a mining sector's metal comes with its changes, as far as its history reaches", async () => {
  expect(await readSectorMetal("or", closes(60))).toMatchObject({
    type: "spot",
    asOf: "2026-12-21",
    spot: 110,
    var7j: expect.closeTo(10),
    var30j: expect.closeTo(10),
    vsMA50Pct: expect.closeTo((110 / 100.2 - 1) * 100),
    vsMA200Pct: null,
  });
  // Three closes reach back to 19 December only, and a change over seven days needs one from the
  // 14th or before.
  expect(await readSectorMetal("uranium", closes(3))).toMatchObject({
    type: "proxy_etf",
    var7j: null,
  });
  expect(await readSectorMetal("energie", closes(60))).toBeNull();
});

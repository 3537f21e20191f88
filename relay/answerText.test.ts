/*
 * Checks that the limit on an answer's size holds for the unpacked bytes, through both ways of
 * reading one. A local server sends a short gzip body or one that unpacks to 40 MiB, above the 32
 * MiB allowed, while its packed size would pass.
 */
import { createServer, type Server } from "node:http";
import type { AddressInfo } from "node:net";
import { gzipSync } from "node:zlib";
import { afterAll, beforeAll, expect, test, vi } from "vitest";
import { answerText } from "./answerText";
import { createServiceHttp } from "./live/serviceHttp";

/** Some kilobytes on the way, and forty megabytes once they are unpacked. */
const BOMB = gzipSync(Buffer.alloc(40 * 1024 * 1024));
let server: Server;
let address = "";

beforeAll(async () => {
  server = createServer((request, response) => {
    const body = request.url === "/long" ? BOMB : gzipSync("L'été");
    response.writeHead(200, { "content-encoding": "gzip" }).end(body);
  });
  // Port 0 lets the system choose a free one, so the address is known only once the server
  // listens.
  await new Promise<void>((ready) => server.listen(0, "127.0.0.1", ready));
  address = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;
});
afterAll(() => void server.close());

test.each([
  ["any service", async (url: string) => answerText(await fetch(url))],
  ["the finance data service", async (url: string) => (await createServiceHttp()(url)).data],
])("an answer of %s that inflates without measure is given up", async (_name, read) => {
  expect(await read(`${address}/short`)).toBe("L'été");
  vi.spyOn(console, "warn").mockReturnValue();
  await expect(read(`${address}/long`)).rejects.toThrow();
});

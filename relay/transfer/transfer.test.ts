/*
 * Drives the transfer routes from both sides: `ask` calls the route handlers directly, as the page
 * would, while the other device speaks real HTTP or raw TCP to the port that the session opened on
 * 127.0.0.1. `openTransfer` puts a fresh set of routes in the shared `routes` variable, and `ask`
 * looks handlers up there, so page calls reach the latest set. That shared variable means the
 * tests must run one after another. The session is deleted after each test.
 */
import { once } from "node:events";
import { request } from "node:http";
import { connect } from "node:net";
import type { NetworkInterfaceInfo } from "node:os";
import { afterEach, expect, test } from "vitest";
import type { RelayRequest, Routes } from "../router";
import { localAddresses } from "./addresses";
import { transferRoutes } from "./routes";

/**
 * The session route throws a 400 error for a token under 16 characters, before anything opens.
 */
const TOKEN = "AAAAAAAAAAAAAAAAAAAAAA";
/**
 * 7 characters × 100,000 give 700,000 bytes. The text is plain ASCII, so its length is also its
 * size in bytes, which the size limit test counts on.
 */
const PACKET = "sealed ".repeat(100_000);
const base64 = (text: string) => Buffer.from(text).toString("base64");

const here = () => [{ address: "127.0.0.1" }];
let routes: Routes = {};

afterEach(() => ask("DELETE /transfer/session"));

/**
 * Handlers may be plain or async; wrapping the result lets tests await both. A route that isn't
 * there gives undefined, so the cleanup also works while `routes` is still empty.
 */
const ask = (route: string, body?: unknown) =>
  Promise.resolve(routes[route]?.({ body } as RelayRequest)) as Promise<Record<string, unknown>>;

/** Opens a transfer and gives what the other device would call with its code. */
async function openTransfer(
  mode: "send" | "receive",
  settings: Parameters<typeof transferRoutes>[0] = {},
) {
  routes = transferRoutes({ addresses: here, ...settings });
  const packet = mode === "send" ? { packet: base64(PACKET) } : {};
  const { port } = await ask("POST /transfer/session", { mode, token: TOKEN, ...packet });
  const address = `http://127.0.0.1:${port}/transfer`;
  return {
    address,
    peer: (method: string, { token = TOKEN, body }: { token?: string; body?: string } = {}) =>
      fetch(address, { method, headers: { "x-kvn-transfer-token": token }, body: body ?? null }),
  };
}

test("a packet is taken once, by who shows the token, and the door closes", async () => {
  const { peer } = await openTransfer("send");
  // Neither a wrong token nor a wrong method uses up the transfer: the session is still active two
  // lines below.
  expect((await peer("GET", { token: "another" })).status).toBe(401);
  expect((await peer("POST", { body: "mine" })).status).toBe(405);
  expect(await ask("GET /transfer/session")).toMatchObject({ actif: true, motifFin: null });
  expect(await (await peer("GET")).text()).toBe(PACKET);
  // Polled, since the device can finish reading before the relay has noted the end.
  await expect
    .poll(() => ask("GET /transfer/session"))
    .toEqual({ actif: false, paquetDisponible: false, motifFin: "termine" });
  // `fetch` rejects only when no HTTP answer comes, so this shows a closed port and not an error
  // status.
  await expect(peer("GET")).rejects.toThrow();
});

test("a packet that another device brings waits for the page", async () => {
  // The limit is inclusive: 700,000 bytes pass below, and one more character gets 413. The refusal
  // leaves the session open for the next try.
  const { peer } = await openTransfer("receive", { maxPacketBytes: PACKET.length });
  expect((await peer("GET")).status).toBe(405);
  expect((await peer("POST", { body: `${PACKET}.` })).status).toBe(413);
  expect((await ask("GET /transfer/packet")).success).toBe(false);
  expect((await peer("POST", { body: PACKET })).status).toBe(200);
  expect(await ask("GET /transfer/session")).toMatchObject({ paquetDisponible: true });
  expect(await ask("GET /transfer/packet")).toEqual({ success: true, packet: base64(PACKET) });
  await ask("DELETE /transfer/session");
  expect((await ask("GET /transfer/packet")).success).toBe(false);
});

test("who sends without end is refused and cut off, and who says nothing goes", async () => {
  // The body is sent in chunks without a declared length, so the relay has to count: 500 and 1000
  // bytes fit, and the third write goes over.
  const { address, peer } = await openTransfer("receive", {
    maxPacketBytes: 1000,
    greetingMs: 2_000,
  });
  const headers = { "x-kvn-transfer-token": TOKEN };
  const endless = request(address, { method: "POST", headers });
  // Writing to a connection that was cut raises an error event, which would fail the run if nobody
  // listened.
  endless.on("error", () => {});
  const sending = setInterval(() => endless.write("x".repeat(500)), 5);
  const [refusal] = await once(endless, "response");
  expect(refusal.statusCode).toBe(413);
  // The answer alone isn't enough: the relay must also drop a sender that keeps writing.
  await once(endless, "close");
  clearInterval(sending);

  const { port } = new URL(address);
  // These connections never send a byte, so only the relay can end them, once `greetingMs` has
  // passed. `resume` reads the stream to its end, without which "close" might not come.
  const crowd = Array.from({ length: 100 }, () => connect(Number(port), "127.0.0.1"));
  await Promise.all(crowd.map((silent) => once(silent.on("error", () => {}).resume(), "close")));
  expect((await peer("POST", { body: "mine" })).status).toBe(200);
});

test("a browser may ask first whether it may call, without the token", async () => {
  const { address } = await openTransfer("send");
  // A browser's preflight names the custom header but doesn't carry it, so this call has to
  // succeed without a token.
  const answer = await fetch(address, { method: "OPTIONS" });
  expect(answer.status).toBe(204);
  expect(answer.headers.get("access-control-allow-origin")).toBe("*");
  expect(answer.headers.get("access-control-allow-headers")).toBe("x-kvn-transfer-token");
});

test("a second device is refused while the first one brings its packet, and a cut one may come back", async () => {
  const { address, peer } = await openTransfer("receive");
  // The relay's "100 Continue" tells the test that the first request has arrived, so the second
  // surely comes while the first is unfinished.
  const headers = { "x-kvn-transfer-token": TOKEN, expect: "100-continue" };
  const first = request(address, { method: "POST", headers });
  first.on("error", () => {});
  first.write("half");
  await once(first, "continue");
  expect((await peer("POST", { body: "second" })).status).toBe(409);
  first.destroy();
  // The relay may notice the cut a little later and answer 409 until then. The packet read
  // afterwards is "again" alone, without the "half" that came before.
  await expect.poll(async () => (await peer("POST", { body: "again" })).status).toBe(200);
  expect((await ask("GET /transfer/packet")).packet).toBe(base64("again"));
});

test("a device that was cut off before it had everything may ask again", async () => {
  const { address, peer } = await openTransfer("send");
  const headers = { "x-kvn-transfer-token": TOKEN };
  const cut = request(address, { headers }).end();
  // The headers are here but the body is unread, so the packet counts as not taken and the next
  // GET may have it.
  const [response] = await once(cut, "response");
  response.destroy(); // unread
  await expect.poll(async () => (await peer("GET")).status).toBe(200);
});

test("nobody comes in after the end, nor through the door of an earlier transfer", async () => {
  const { peer } = await openTransfer("send", { lifetimeMs: 30 });
  await expect
    .poll(() => ask("GET /transfer/session"))
    .toMatchObject({ actif: false, motifFin: "expire" });
  await expect(peer("GET")).rejects.toThrow();

  const earlier = await openTransfer("send");
  // Both sessions use the same token, so it's the closed port that turns the earlier device away,
  // not the token check.
  await ask("POST /transfer/session", { mode: "receive", token: TOKEN });
  await expect(earlier.peer("GET")).rejects.toThrow();
});

test("without a local network nothing opens", async () => {
  // With no address and no `withoutNetwork`, the route returns before it opens a listener.
  routes = transferRoutes({ addresses: () => [] });
  const body = { mode: "receive", token: TOKEN };
  expect(await ask("POST /transfer/session", body)).toMatchObject({ horsReseau: true, hosts: [] });
  expect(await ask("GET /transfer/session")).toMatchObject({ actif: false });
});

test("the address offered is the one that a phone in the same house reaches", () => {
  const card = (...addresses: string[]) =>
    addresses.map((address) => ({ address, internal: false }) as NetworkInterfaceInfo);
  // The private IPv4 address comes first and Docker's bridge last. Loopback, `fe80::1` and the
  // public address on `ppp0` are left out.
  const found = localAddresses({
    lo: [{ address: "127.0.0.1", internal: true } as NetworkInterfaceInfo],
    docker0: card("172.17.0.1"),
    eth1: card("169.254.7.7"),
    "Wi-Fi": card("fe80::1", "fd12::5", "192.168.1.20"),
    ppp0: card("198.51.100.7"),
  });
  const addresses = found.map(({ address }) => address);
  expect(addresses).toEqual(["192.168.1.20", "fd12::5", "169.254.7.7", "172.17.0.1"]);
});

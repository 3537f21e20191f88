/*
 * Checks which hosts count as local, which pairing codes are refused and why, and what a
 * serialized code keeps. The forged codes are a valid one with a single field changed, so each
 * refusal can be traced to that field. They go through `parsePairingForTransfer`, whose message
 * begins with the transfer's error code.
 */
import { expect, test } from "vitest";
import { isPrivateHost } from "../../../../platform/localNetwork";
import { generateLanSecrets, parsePairingForTransfer, serializePairingCode } from "./pairingCode";

const code = {
  v: 1,
  h: "192.168.1.20",
  p: 49_200,
  t: "AAAAAAAAAAAAAAAAAAAAAA",
  k: "BBBBBBBBBBBBBBBBBBBBBBBBBBBBBBBBBBBBBBBBBBB",
} as const;

test.each([
  ["192.168.1.20", "10.0.0.5", "172.16.0.1", "172.31.255.255", "169.254.3.4", "127.0.0.1"],
  ["::1", "[::1]", "fe80::1", "[fe80::1]", "FD12:3456::1", " 10.0.0.5 "],
])("%s and its like are of the local network", (...hosts) => {
  // Filtering rather than testing one by one makes a failure list the very hosts that were judged
  // wrongly.
  expect(hosts.filter((host) => !isPrivateHost(host))).toEqual([]);
});

test.each([
  ["public addresses", "172.32.0.1", "198.51.100.7", "192.0.2.1", "2001:db8::1", "fec0::1"],
  ["names", "localhost", "nas.local", "10.example.com", "fd00.example", ""],
  ["what isn't an address", "256.1.1.1", "10.0.0", "10.0.0.0.1", "fe80:::1", "10.0.0.5:80"],
  ["fields that others read as octal", "010.0.0.1", "192.168.01.1", "10.0.0.08", "0127.0.0.1"],
  ["a stranger behind a private beginning", "fe80:x@evil.example", "fd00:a@8.8.8.8", "fd00::1/x"],
  ["a network card's name", "fe80::1%eth0", "fe80::1%25eth0"],
])("%s are not", (_, ...hosts) => {
  expect(hosts.filter(isPrivateHost)).toEqual([]);
  // The same hosts must also be refused inside an otherwise valid code, where the check on the
  // host comes before those on port and secrets.
  for (const h of hosts) {
    const forged = JSON.stringify({ ...code, h });
    expect(() => parsePairingForTransfer(forged)).toThrow(/^pairing-host/);
  }
});

// An IPv6 address gets brackets in the URL unless it already has them; otherwise its colons would
// run into the port.
test.each([
  { text: `\n ${JSON.stringify(code)} `, url: "http://192.168.1.20:49200/transfer" },
  { text: JSON.stringify({ ...code, h: "fd12::5" }), url: "http://[fd12::5]:49200/transfer" },
  { text: JSON.stringify({ ...code, h: "[fd12::5]" }), url: "http://[fd12::5]:49200/transfer" },
])("a code leads to $url", ({ text, url }) => {
  expect(parsePairingForTransfer(text).url).toBe(url);
});

// The numbers lie just outside the bounds: ports run from 1024 to 65,535, a token needs 8
// characters and gets 7, a key needs 16 and gets 15.
test.each([
  { name: "another text", text: "https://kvn.example", error: "pairing-malformed" },
  { name: "a list", text: "[]", error: "pairing-malformed" },
  { name: "a version as a text", change: { v: "1" }, error: "pairing-version" },
  { name: "a port of the system", change: { p: 1023 }, error: "pairing-invalid" },
  { name: "a port that can't be", change: { p: 65_536 }, error: "pairing-invalid" },
  { name: "a port as a text", change: { p: "49200" }, error: "pairing-invalid" },
  { name: "a short token", change: { t: "1234567" }, error: "pairing-invalid" },
  { name: "a short key", change: { k: "123456789012345" }, error: "pairing-invalid" },
])("$name is refused as $error", ({ text, change, error }) => {
  const given = text ?? JSON.stringify({ ...code, ...change });
  expect(() => parsePairingForTransfer(given)).toThrow(new RegExp(`^${error}`));
});

test("a code survives its way, and two transfers share no secret", () => {
  const named = { ...code, n: "L'ordinateur du salon, près du buffet" };
  const { code: read } = parsePairingForTransfer(serializePairingCode(named));
  // The name is cut to 24 characters, which here ends on the first letter of "près".
  expect(read).toEqual({ ...code, n: "L'ordinateur du salon, p" });
  const [first, second] = [generateLanSecrets(), generateLanSecrets()];
  // 16 bytes make 24 base64 characters, two of them padding that is dropped: 22. The key's 32
  // bytes make 44 with one of padding: 43.
  expect(first.token).toMatch(/^[\w-]{22}$/);
  expect(first.key).toMatch(/^[\w-]{43}$/);
  expect(new Set([...Object.values(first), ...Object.values(second)]).size).toBe(4);
});

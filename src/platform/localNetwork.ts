/** What two devices of one network agree on when a backup goes from one to the other. */
export const TRANSFER_PATH = "/transfer";
export const TRANSFER_TOKEN_HEADER = "x-kvn-transfer-token";
/** A page hands over no more to its relay in one request. */
export const MAX_PACKET_BYTES = 48 * 1024 * 1024;

/**
 * Whether a host is an address of the local network. It is all that keeps a forged pairing
 * code from having a whole backup sent to a stranger, so every spelling that programs read in
 * different ways is refused.
 */
export function isPrivateHost(host: string): boolean {
  const address = host.trim().toLowerCase().replace(/^\[/, "").replace(/\]$/, "");
  return address.includes(":") ? isPrivateIpv6(address) : isPrivateIpv4(address);
}

/** The device itself, link-local and unique local addresses. */
function isPrivateIpv6(address: string): boolean {
  if (!/^[0-9a-f:.]+$/.test(address) || !URL.canParse(`http://[${address}]`)) return false;
  return address === "::1" || /^(fe[89ab][0-9a-f]|f[cd][0-9a-f]{2}):/.test(address);
}

function isPrivateIpv4(address: string): boolean {
  const fields = address.split(".");
  // "010" is 8 for some programs and 10 for others.
  if (fields.length !== 4 || !fields.every((field) => /^(0|[1-9]\d{0,2})$/.test(field))) {
    return false;
  }
  const [first = 0, second = 0, ...others] = fields.map(Number);
  if ([first, second, ...others].some((field) => field > 255)) return false;
  return (
    first === 10 ||
    first === 127 ||
    (first === 172 && second >= 16 && second <= 31) ||
    (first === 192 && second === 168) ||
    (first === 169 && second === 254)
  );
}

import type { NetworkInterfaceInfo } from "node:os";
import { isPrivateHost } from "../../src/platform/localNetwork";

/** Networks within this computer, and tunnels: another device of the house isn't in them. */
const VIRTUAL =
  /^(docker|br-|veth|virbr|vmnet|vboxnet|tun|tap|utun|wg|zt|tailscale)|vEthernet|VirtualBox|VMware|VPN/i;

/** Browsers can't name the network card that an address of this kind needs. */
const isLinkLocalIpv6 = (address: string) => /^fe[89ab]/i.test(address);

/** This computer's addresses on the local network, first the one that other devices likely reach. */
export function localAddresses(
  interfaces: NodeJS.Dict<NetworkInterfaceInfo[]>,
): { address: string }[] {
  const found = Object.entries(interfaces).flatMap(([name, entries = []]) =>
    entries
      .filter(({ internal, address }) => {
        return !internal && isPrivateHost(address) && !isLinkLocalIpv6(address);
      })
      .map(({ address }) => ({ address, doubts: doubtsAbout(name, address) })),
  );
  return found.sort((a, b) => a.doubts - b.doubts).map(({ address }) => ({ address }));
}

function doubtsAbout(name: string, address: string): number {
  const isLastResort = address.startsWith("169.254."); // nobody has given this network its addresses
  return (VIRTUAL.test(name) ? 4 : 0) + (isLastResort ? 2 : 0) + (address.includes(":") ? 1 : 0);
}

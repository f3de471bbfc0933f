import { networkInterfaces } from "node:os";

/** Adapters of virtual machines, containers and VPNs, whose addresses other computers rarely reach. */
const VIRTUAL_ADAPTER =
  /virtual|vmware|vmnet|vbox|vethernet|veth|virbr|docker|vpn|tailscale|zerotier|hamachi|^(br-|bridge|tun|tap|utun|wg|ppp|zt)/i;

/** This machine's IPv4 addresses on its networks, the likeliest to be reached first. */
export function lanAddresses(): string[] {
  return adapters()
    .filter(({ family, internal }) => family === "IPv4" && !internal)
    .map(({ name, address }) => ({ address, doubt: doubtAbout(name, address) }))
    .sort((a, b) => a.doubt - b.doubt)
    .map(({ address }) => address);
}

export function isOwnAddress(address: string): boolean {
  return address.startsWith("127.") || adapters().some((own) => own.address === address);
}

function doubtAbout(adapterName: string, address: string): number {
  // Given to itself by an adapter that found no network.
  if (address.startsWith("169.254.")) return 2;
  return VIRTUAL_ADAPTER.test(adapterName) ? 1 : 0;
}

function adapters() {
  try {
    return Object.entries(networkInterfaces()).flatMap(([name, addresses = []]) =>
      addresses.map((address) => ({ name, ...address })),
    );
  } catch {
    // Some systems refuse the list to a program without the right to use the local network.
    return [];
  }
}

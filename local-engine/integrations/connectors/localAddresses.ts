import { BlockList, isIP } from 'node:net';
import { networkInterfaces } from 'node:os';

export const getAddressFamily = (address: string) => (isIP(address) === 6 ? 'ipv6' : 'ipv4');

const privateNetworks = new BlockList();
for (const [network, prefix] of [
  ['0.0.0.0', 8],
  ['10.0.0.0', 8],
  ['100.64.0.0', 10],
  ['127.0.0.0', 8],
  ['169.254.0.0', 16],
  ['172.16.0.0', 12],
  ['192.0.0.0', 24],
  ['192.168.0.0', 16],
  ['198.18.0.0', 15],
  ['224.0.0.0', 3],
] as const) {
  privateNetworks.addSubnet(network, prefix, 'ipv4');
  // In networks without IPv4, every IPv4 address is reached under this prefix.
  privateNetworks.addSubnet(`64:ff9b::${network}`, 96 + prefix, 'ipv6');
}
for (const [network, prefix] of [
  ['::', 127],
  // This network embeds IPv4 addresses, which may be private.
  ['2002::', 16],
  ['fc00::', 7],
  ['fe80::', 10],
  ['ff00::', 8],
] as const) {
  privateNetworks.addSubnet(network, prefix, 'ipv6');
}

export const isPrivateAddress = (address: string): boolean =>
  privateNetworks.check(address, getAddressFamily(address));

/** A VPN may claim half of the internet as its subnet. Wider subnets than these are ignored. */
const MIN_PREFIX = { ipv4: 8, ipv6: 32 };

/** Returns whether an address is in a subnet of this computer, also a public one. */
export function isInOwnNetwork(address: string, interfaces = networkInterfaces()): boolean {
  const ownNetworks = new BlockList();
  for (const one of Object.values(interfaces).flat()) {
    if (!one) continue;
    const family = getAddressFamily(one.address);
    const prefix = Number(one.cidr?.split('/')[1]);
    if (prefix >= MIN_PREFIX[family]) ownNetworks.addSubnet(one.address, prefix, family);
    else ownNetworks.addAddress(one.address, family);
  }
  return ownNetworks.check(address, getAddressFamily(address));
}

/** Returns whether only the owner of this computer may connect to an address. */
export const isLocalAddress = (address: string): boolean =>
  isPrivateAddress(address) || isInOwnNetwork(address);

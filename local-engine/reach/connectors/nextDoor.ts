import { BlockList, isIP } from 'node:net';
import { networkInterfaces } from 'node:os';

export const familyOf = (address: string) => (isIP(address) === 6 ? 'ipv6' : 'ipv4');

const inside = new BlockList();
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
  inside.addSubnet(network, prefix, 'ipv4');
}
for (const [network, prefix] of [
  ['::', 127],
  // These wrap an address of the older kind, which may be any of those above.
  ['64:ff9b::', 96],
  ['2002::', 16],
  ['fc00::', 7],
  ['fe80::', 10],
  ['ff00::', 8],
] as const) {
  inside.addSubnet(network, prefix, 'ipv6');
}

/** Whether an address belongs to this computer or to the network around it. */
export const isInside = (address: string): boolean => inside.check(address, familyOf(address));

/** A tunnel may name half of the internet as its own network. */
const WIDEST = { ipv4: 8, ipv6: 32 };

/** Whether an address lies in a network that this computer is part of, also a public one. */
export function isNextDoor(address: string, cards = networkInterfaces()): boolean {
  const near = new BlockList();
  for (const one of Object.values(cards).flat()) {
    if (!one) continue;
    const family = familyOf(one.address);
    const prefix = Number(one.cidr?.split('/')[1]);
    if (prefix >= WIDEST[family]) near.addSubnet(one.address, prefix, family);
    else near.addAddress(one.address, family);
  }
  return near.check(address, familyOf(address));
}

/** Whether an address is one that only the owner of this computer is led to. */
export const isAround = (address: string): boolean => isInside(address) || isNextDoor(address);

import { isSafeId } from '../shared/computerRecord';

export interface HandoverLink {
  computerId: string;
  handoverId: string | undefined;
}

const linkParameters = ['openScreen', 'handover'];

/** Parses the link that a bot sends when it needs the user's help on a computer's screen. */
export function parseHandoverLink(query: string): HandoverLink | null {
  const fields = new URLSearchParams(query);
  const [computerId, handover] = linkParameters.map((name) => fields.get(name));
  if (!isSafeId(computerId)) return null;
  return { computerId, handoverId: isSafeId(handover) ? handover : undefined };
}

/** Removes the link from the address, so that a reload does not open it again. */
export function removeHandoverLink(address: string): string {
  const { pathname, searchParams, hash } = new URL(address);
  for (const name of linkParameters) searchParams.delete(name);
  const query = searchParams.toString();
  return `${pathname}${query && `?${query}`}${hash}`;
}

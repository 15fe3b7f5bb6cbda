import { isSafeId } from '../core/records';

export interface HandoverLink {
  computerId: string;
  handoverId: string | undefined;
}

const parameters = ['openScreen', 'handover'];

/** Where a bot that needs its user has asked them to: a computer's screen. */
export function readHandoverLink(query: string): HandoverLink | null {
  const fields = new URLSearchParams(query);
  const [computerId, handover] = parameters.map((name) => fields.get(name));
  if (!isSafeId(computerId)) return null;
  return { computerId, handoverId: isSafeId(handover) ? handover : undefined };
}

/** The address without the link, so that a reload does not open it again. */
export function withoutHandoverLink(address: string): string {
  const { pathname, searchParams, hash } = new URL(address);
  for (const name of parameters) searchParams.delete(name);
  const query = searchParams.toString();
  return `${pathname}${query && `?${query}`}${hash}`;
}

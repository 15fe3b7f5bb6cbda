export interface HandoverLink {
  computerId: string;
  handoverId: string | undefined;
}

const parameters = ['openScreen', 'handover'];
const isId = (value: string | null): value is string => /^[\w.:-]{1,96}$/.test(value ?? '');

/** Where a bot that needs its user has asked them to: a computer's screen. */
export function readHandoverLink(query: string): HandoverLink | null {
  const fields = new URLSearchParams(query);
  const [computerId, handover] = parameters.map((name) => fields.get(name));
  if (!isId(computerId ?? null) || !computerId) return null;
  return { computerId, handoverId: isId(handover ?? null) && handover ? handover : undefined };
}

/** The address without the link, so that a reload does not open it again. */
export function withoutHandoverLink(address: string): string {
  const { pathname, searchParams, hash } = new URL(address);
  for (const name of parameters) searchParams.delete(name);
  const query = searchParams.toString();
  return `${pathname}${query && `?${query}`}${hash}`;
}

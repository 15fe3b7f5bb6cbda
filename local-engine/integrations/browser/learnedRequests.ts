import { readCallNames, readTextFields } from './requestEffect';
import { getKey, getPattern, isTooLong, type SentRequest } from './sentRequest';

const MAX_LEARNED = 500;

/**
 * Returns the address with the names of its fields and calls, or null if there are none. Without the
 * calls, a site that sends everything to one address would have no secrets from a page that reads.
 */
function getFieldNames(sent: SentRequest): string | null {
  if (isTooLong(sent)) return null;
  const { origin, pathname, search } = new URL(sent.url);
  const parts = [search.slice(1), sent.body];
  const fields = parts.flatMap(readTextFields).map(([name]) => name);
  if (fields.length === 0) return null;
  const names = [...fields.sort(), ...parts.flatMap(readCallNames)].join(' ');
  return `${sent.method} ${origin}${pathname.replace(/\d+/g, '0')} ${names}`;
}

/** What pages have sent by themselves. Only hashes of the contents are kept. */
export class LearnedRequests {
  private readonly keys = new Set<string>();
  private readonly patterns = new Set<string>();
  /** The first pattern that was sent to an address, or null once there were different ones. */
  private readonly addresses = new Map<string, string | null>();

  /** `isAlone` means that nobody had acted in the page. */
  add(sent: SentRequest, isAlone: boolean): void {
    const pattern = getPattern(sent);
    this.patterns.add(pattern);
    const address = isAlone ? getFieldNames(sent) : null;
    if (isAlone) this.keys.add(getKey(sent));
    if (address && (this.addresses.get(address) ?? pattern) !== pattern)
      this.addresses.set(address, null);
    else if (address && !this.addresses.has(address)) this.addresses.set(address, pattern);
    for (const known of [this.keys, this.patterns, this.addresses])
      for (const oldest of known.keys()) if (known.size > MAX_LEARNED) known.delete(oldest);
  }

  /** Whether a page has sent exactly this while nobody had acted in it. */
  hasExact(sent: SentRequest): boolean {
    return this.keys.has(getKey(sent));
  }

  /**
   * Whether a page has sent the same apart from ids, numbers and times, or has sent different values
   * in the same fields, as statistics do.
   */
  has(sent: SentRequest): boolean {
    return (
      this.patterns.has(getPattern(sent)) || this.addresses.get(getFieldNames(sent) ?? '') === null
    );
  }
}

import { siteOf } from '../../base/http/guard';
import { patient } from '../../base/patience';
import type { Workspace } from '../../context';
import type { Settings } from '../../settings';
import { LARGEST_FILES, LONGEST_TEXT, limited } from '../limited';
import { fetchFor, mayReach } from '../neighbours';
import { ServerFailure, tooMuch } from './failure';

/** Whether an address leads to this engine. By any other name than these it refuses to answer. */
export function isOwnAddress({ hosts, port }: Settings, address: string | URL): boolean {
  const url = new URL(address);
  if (siteOf(url.host, []) === null) return siteOf(url.host, hosts) !== null;
  return Number(url.port || 80) === port;
}

/** Whether a text names an address of this engine, as the request of a tool that opens pages may. */
export function namesOwnAddress(settings: Settings, text: string): boolean {
  const addresses = text.match(/(?<![\w.-])(?:https?:\/\/)?[\w.-]+(?::\d+)?(?![\w.:-])/gi) ?? [];
  return addresses
    .map((address) => (/^https?:/i.test(address) ? address : `http://${address}`))
    .some((address) => URL.canParse(address) && isOwnAddress(settings, address));
}

/** Asks another computer or another program of this one, but never the engine: there a server would
 * be the owner. Redirects come back here, one by one. */
export const outsideFetch =
  (w: Workspace, whenTooMuch = () => {}): typeof fetch =>
  async (address, init) => {
    const url = address instanceof Request ? address.url : address;
    if (isOwnAddress(w.settings, url)) throw new ServerFailure('No server may ask Tolva itself.');
    if (!(await mayReach(w, new URL(url).hostname))) {
      throw new ServerFailure('This address lies in the network of the computer’s owner.');
    }
    const answer = await fetchFor(w)(address, { ...init, redirect: 'manual' });
    const fail = () => {
      whenTooMuch();
      return tooMuch();
    };
    return limited(answer, { text: LONGEST_TEXT, files: LARGEST_FILES, fail });
  };

const ANSWERS_WITHIN = patient(15_000);

/** The same for short questions, of which others may wait for the answer. */
export const quickFetch =
  (w: Workspace): typeof fetch =>
  (address, init) =>
    outsideFetch(w)(address, { ...init, signal: AbortSignal.timeout(ANSWERS_WITHIN) });

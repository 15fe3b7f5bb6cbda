import { findSite } from '../../base/http/requestGuard';
import type { Workspace } from '../../context';
import type { Settings } from '../../settings';
import { canAccessHost, fetchFor } from '../networkAccess';
import { limitResponse, MAX_FILE_BYTES, MAX_JSON_VALUES, MAX_TEXT_BYTES } from '../responseLimit';
import { responseTooLarge, ServerFailure } from './serverFailure';

/**
 * Returns whether an address leads to this engine. The engine accepts requests only for the host
 * names in `hosts` and for this computer, so no other names have to be compared.
 */
export function isOwnAddress({ hosts, port }: Settings, address: string | URL): boolean {
  const url = new URL(address);
  if (findSite(url.host, []) === null) return findSite(url.host, hosts) !== null;
  return Number(url.port || 80) === port;
}

/**
 * Returns whether a text contains an address of this engine, for example in the input of a tool
 * that opens pages.
 */
export function mentionsOwnAddress(settings: Settings, text: string): boolean {
  const { hosts, port } = settings;
  const names = hosts.map((host) => host.toLowerCase().replace(/:\d+$/, ''));
  // A text can have a million words, and parsing each as an address would take seconds. Names of
  // this computer need the port. An IP address can be written in too many ways to compare it.
  const needsParsing = port === 80 || names.some((name) => /^[\d.]+$/.test(name));
  const canBeOwn = (address: string) =>
    needsParsing ||
    Number(/:(\d+)$/.exec(address)?.[1]) === port ||
    names.some((name) => address.toLowerCase().includes(name));
  const addresses = text.match(/(?<![\w.-])(?:https?:\/\/)?[\w.-]+(?::\d+)?(?![\w.:-])/gi);
  return [...new Set(addresses)]
    .filter(canBeOwn)
    .map((address) => (/^https?:/i.test(address) ? address : `http://${address}`))
    .some((address) => URL.canParse(address) && isOwnAddress(settings, address));
}

/**
 * A `fetch` for connected servers. It refuses the engine's own addresses, which no such server has.
 * Redirects are returned, so that the caller's next request is checked too.
 */
export const guardedFetch =
  (w: Workspace, onTooLarge = () => {}, send = fetchFor(w)): typeof fetch =>
  async (address, init) => {
    const url = address instanceof Request ? address.url : address;
    if (isOwnAddress(w.settings, url)) throw new ServerFailure('No server may ask Tolva itself.');
    if (!(await canAccessHost(w, new URL(url).hostname))) {
      throw new ServerFailure('This address is in the network of the computer’s owner.');
    }
    const response = await send(address, { ...init, redirect: 'manual' });
    const fail = () => {
      onTooLarge();
      return responseTooLarge();
    };
    return limitResponse(response, {
      text: MAX_TEXT_BYTES,
      files: MAX_FILE_BYTES,
      values: MAX_JSON_VALUES,
      fail,
    });
  };

/*
 * Turns typed or pasted text into an https origin, an optional code and the address of the pairing
 * page. parseTypedComputer sorts out the two form fields, parseComputerLink splits the link and
 * picks the code, and validateComputerAddress checks the host. Bad input comes back as a reason
 * with a matching message in PAIRING_LINK_ERRORS, not as an exception.
 */
import { isProductHost, isTailscaleHost } from './pairingHosts';

/** Parses the address of the user's own computer, as typed or pasted. */

export type AddressProblem =
  | 'empty'
  | 'not_https'
  | 'bad_scheme'
  | 'credentials'
  | 'ip_literal'
  | 'local_host'
  | 'bad_host'
  | 'bad_url'
  | 'bad_code'
  | 'redirect_param';

export interface ComputerAddress {
  /**
   * Has no path or trailing slash. Like host, it contains the port only if that is not 443.
   */
  origin: string;
  host: string;
  kind: 'tolva' | 'tailscale' | 'custom-https';
}
interface InvalidAddress {
  ok: false;
  reason: AddressProblem;
}

const reject = (reason: AddressProblem): InvalidAddress => ({ ok: false, reason });

const UNSAFE_SCHEME = /^(?:javascript|data|vbscript|file|blob|about):/i;
const NUMERIC_HOST = /^(?:\d+(?:\.\d+){0,3}|0x[\da-f]+)$/;
const LOCAL_HOST = /(?:^|\.)localhost$|\.(?:local|lan|internal|home\.arpa)$/;
/**
 * Needs at least one dot, so "my-mac" alone fails. A label before the last dot has at most 1 + 61
 * + 1 = 63 characters.
 */
const HOST_NAME =
  /^(?:[a-z\d](?:[a-z\d-]{0,61}[a-z\d])?\.)+(?:[a-z]{2,63}|xn--[a-z\d-]{0,58}[a-z\d])$/;
const REDIRECT_KEYS = [
  'next',
  'redirect',
  'redirect_uri',
  'origin',
  'url',
  'return',
  'returnTo',
  'continue',
];

export function validateComputerAddress(
  text: string,
): ({ ok: true } & ComputerAddress) | InvalidAddress {
  const input = text.trim();
  if (!input) return reject('empty');
  if (UNSAFE_SCHEME.test(input)) return reject('bad_scheme');
  const address = /^[a-z][a-z\d+.-]*:\/\//i.test(input) ? input : `https://${input}`;
  if (!URL.canParse(address)) return reject('bad_url');
  const url = new URL(address);
  if (url.protocol !== 'https:') {
    return reject(url.protocol === 'http:' ? 'not_https' : 'bad_scheme');
  }
  if (/^[^:]+:\/\/[^/?#]*@/.test(address)) return reject('credentials');
  // Removes the final dot of a fully qualified name, so "my-mac.example." and "my-mac.example"
  // give the same origin.
  const host = url.hostname.toLowerCase().replace(/\.$/, '');
  if (!host) return reject('bad_host');
  // IPv6 hosts contain colons. The URL parser has already rewritten short and hexadecimal IPv4
  // forms, for example 0x7f000001 to 127.0.0.1.
  if (host.includes(':') || NUMERIC_HOST.test(host)) return reject('ip_literal');
  if (LOCAL_HOST.test(host)) return reject('local_host');
  if (!HOST_NAME.test(host)) return reject('bad_host');
  // The parser leaves port empty for 443, so ":443" disappears while ":8443" is kept.
  const port = url.port && `:${url.port}`;
  const other = isTailscaleHost(host) ? 'tailscale' : 'custom-https';
  const kind = isProductHost(host) ? 'tolva' : other;
  return { ok: true, origin: `https://${host}${port}`, host: host + port, kind };
}

export function pairPageTarget(origin: string): string {
  const url = new URL(origin);
  if (url.protocol !== 'https:') throw new Error('The address of a computer must use https.');
  return `${url.origin}/pair`;
}

/**
 * Parses an address with an optional one-time code, which is typed separately or part of the
 * link.
 */
export function parseComputerLink(
  link: string,
  typedCode = '',
): { ok: true; value: ComputerAddress & { code: string; target: string } } | InvalidAddress {
  const [, beforeHash = '', hash = ''] = /^([^#]*)#?(.*)$/s.exec(link.trim()) ?? [];
  const [, place = '', search = ''] = /^([^?]*)\??(.*)$/s.exec(beforeHash) ?? [];
  const query = new URLSearchParams(search);
  if (REDIRECT_KEYS.some((key) => query.has(key))) return reject('redirect_param');
  // The typed code wins over the fragment, and the fragment over the query. Using || lets a blank
  // value fall through to the next source.
  const code =
    typedCode.trim() ||
    new URLSearchParams(hash).get('code')?.trim() ||
    query.get('code')?.trim() ||
    '';
  const address = validateComputerAddress(place);
  if (!address.ok) return address;
  // A missing code is fine, since the address alone is a valid result.
  if (code && !/^[A-Za-z0-9_-]{4,128}$/.test(code)) return reject('bad_code');
  const { origin, host, kind } = address;
  return { ok: true, value: { origin, host, kind, code, target: pairPageTarget(origin) } };
}

/** The format in which engines show a pairing code. */
const PAIRING_CODE = /^[a-z\d]{4}(?:[\s-]?[a-z\d]{4}){2}$/i;

/**
 * Parses the two fields of the form. Many users type the code into the field for the link. A code
 * without a link belongs to the computer at the address `page`.
 */
export function parseTypedComputer(link: string, code: string, page: string) {
  const typed = link.trim();
  // The pattern allows no dot, which every accepted host name needs, so no usable address is
  // mistaken for a code.
  const isCode = !code.trim() && PAIRING_CODE.test(typed);
  // Spaces would fail the code check, so "ABCD 1234 EFGH" becomes "ABCD-1234-EFGH".
  if (isCode) return parseComputerLink(page, typed.replace(/\s/g, '-'));
  // The page address steps in only when a code was typed; two blank fields give "empty".
  return parseComputerLink(typed || (code.trim() && page), code);
}

/**
 * The Record type makes the compiler demand a message for every new reason.
 */
export const PAIRING_LINK_ERRORS: Record<AddressProblem, string> = {
  empty: 'Вставьте ссылку с компьютера или его HTTPS-адрес.',
  not_https: 'Нужен защищённый адрес https://. Обычный http:// не подойдёт.',
  bad_scheme: 'Эта ссылка не подойдёт. Нужен адрес вида https://…',
  credentials: 'В адресе не должно быть логина и пароля.',
  ip_literal:
    'Вместо IP-адреса нужно имя, например my-mac.tailnet.ts.net. Его показывает Tailscale.',
  local_host:
    'Локальные адреса (localhost, .local, .lan) отсюда не открываются. Используйте Tailscale или свой домен с HTTPS.',
  bad_host: 'Проверьте адрес компьютера.',
  bad_url: 'Проверьте адрес компьютера.',
  bad_code: 'Код выглядит неверно. Создайте новый на компьютере.',
  redirect_param:
    'Ссылка содержит переадресацию и не подходит. Скопируйте её заново в Tolva на компьютере.',
};

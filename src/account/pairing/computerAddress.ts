import { isProductHost, isTailscaleHost } from './pairingHosts';

/** The address of the user's own computer, as typed or pasted. */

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
  origin: string;
  host: string;
  kind: 'tolva' | 'tailscale' | 'custom-https';
}
interface Refusal {
  ok: false;
  reason: AddressProblem;
}

const refuse = (reason: AddressProblem): Refusal => ({ ok: false, reason });

const UNSAFE_SCHEME = /^(?:javascript|data|vbscript|file|blob|about):/i;
const NUMERIC_HOST = /^(?:\d+(?:\.\d+){0,3}|0x[\da-f]+)$/;
const LOCAL_HOST = /(?:^|\.)localhost$|\.(?:local|lan|internal|home\.arpa)$/;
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

export function validateComputerAddress(text: string): ({ ok: true } & ComputerAddress) | Refusal {
  const input = text.trim();
  if (!input) return refuse('empty');
  if (UNSAFE_SCHEME.test(input)) return refuse('bad_scheme');
  const address = /^[a-z][a-z\d+.-]*:\/\//i.test(input) ? input : `https://${input}`;
  if (!URL.canParse(address)) return refuse('bad_url');
  const url = new URL(address);
  if (url.protocol !== 'https:') {
    return refuse(url.protocol === 'http:' ? 'not_https' : 'bad_scheme');
  }
  if (/^[^:]+:\/\/[^/?#]*@/.test(address)) return refuse('credentials');
  const host = url.hostname.toLowerCase().replace(/\.$/, '');
  if (!host) return refuse('bad_host');
  if (host.includes(':') || NUMERIC_HOST.test(host)) return refuse('ip_literal');
  if (LOCAL_HOST.test(host)) return refuse('local_host');
  if (!HOST_NAME.test(host)) return refuse('bad_host');
  const port = url.port && `:${url.port}`;
  const other = isTailscaleHost(host) ? 'tailscale' : 'custom-https';
  const kind = isProductHost(host) ? 'tolva' : other;
  return { ok: true, origin: `https://${host}${port}`, host: host + port, kind };
}

export function pairPageTarget(origin: string): string {
  const url = new URL(origin);
  if (url.protocol !== 'https:') throw new Error('Only https leads to a computer.');
  return `${url.origin}/pair`;
}

/** The same with the one-time code that came along, typed apart or in the link. */
export function parseComputerLink(
  link: string,
  typedCode = '',
): { ok: true; value: ComputerAddress & { code: string; target: string } } | Refusal {
  const [, beforeHash = '', hash = ''] = /^([^#]*)#?(.*)$/s.exec(link.trim()) ?? [];
  const [, place = '', search = ''] = /^([^?]*)\??(.*)$/s.exec(beforeHash) ?? [];
  const query = new URLSearchParams(search);
  if (REDIRECT_KEYS.some((key) => query.has(key))) return refuse('redirect_param');
  const code =
    typedCode.trim() ||
    new URLSearchParams(hash).get('code')?.trim() ||
    query.get('code')?.trim() ||
    '';
  const address = validateComputerAddress(place);
  if (!address.ok) return address;
  if (code && !/^[A-Za-z0-9_-]{4,128}$/.test(code)) return refuse('bad_code');
  const { origin, host, kind } = address;
  return { ok: true, value: { origin, host, kind, code, target: pairPageTarget(origin) } };
}

/** As engines show it. */
const SHOWN_CODE = /^[a-z\d]{4}(?:[\s-]?[a-z\d]{4}){2}$/i;

/** The same of two fields. Many type the code where the link belongs; a code alone is for the computer at
 * whose address `page` stands. */
export function parseTypedComputer(link: string, code: string, page: string) {
  const typed = link.trim();
  const isCode = !code.trim() && SHOWN_CODE.test(typed);
  if (isCode) return parseComputerLink(page, typed.replace(/\s/g, '-'));
  return parseComputerLink(typed || (code.trim() && page), code);
}

/** What each refusal reads like. */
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

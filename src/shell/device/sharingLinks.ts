import { tabStorage } from '../../engine/deviceStorage';
import { INVITE_CODE_RE, rememberInviteToken } from './pendingInvites';
import { replaceAddress } from './replaceAddress';

export type SharingRoute =
  { kind: 'invite'; token: string } | { kind: 'bots'; slug: string | null };

const REF_CREATOR_KEY = 'tolva_ref_creator_id';

/** Parses links to a shared bot or to the public showcase. Returns null for all other addresses. */
export function parseSharingPath({ pathname }: Pick<Location, 'pathname'>): SharingRoute | null {
  const path = pathname.replace(/\/+$/, '');
  const invite = /^\/(?:i|invite\/bot)\/([A-Za-z0-9_-]{4,200})$/.exec(path);
  if (invite?.[1]) return { kind: 'invite', token: invite[1] };
  const showcase = /^\/bots(?:\/([a-z0-9][a-z0-9_-]{0,80}))?$/i.exec(path);
  return showcase ? { kind: 'bots', slug: showcase[1] ?? null } : null;
}

/** Whether the user comes from the public showcase, which needs no account. */
export function comesFromShowcase({ document, location }: Window): boolean {
  if (!URL.canParse(document.referrer)) return false;
  const before = new URL(document.referrer);
  return before.origin === location.origin && parseSharingPath(before)?.kind === 'bots';
}

/** Saves the id of the person who recommended the page. Demos and access requests include it. */
export function rememberRefCreator(id: string): void {
  if (/^[A-Za-z0-9_-]{2,80}$/.test(id)) tabStorage.write(REF_CREATOR_KEY, id);
}

export const getRefCreator = (): string | null => tabStorage.read(REF_CREATOR_KEY);

/** Saves the invite and the referral of a sharing link, and removes the invite from the address. */
export function captureSharingLink(page: Window): SharingRoute | null {
  const route = parseSharingPath(page.location);
  const ref = new URLSearchParams(page.location.search).get('ref');
  if (ref) rememberRefCreator(ref);
  if (route?.kind === 'invite') {
    rememberInviteToken(route.token);
    replaceAddress(page, '/');
  }
  return route;
}

/** Extracts the invite from a typed or pasted code, token or link. */
export function normalizeInviteInput(text: string): string {
  const input = text.trim();
  if (INVITE_CODE_RE.test(input)) return input.toUpperCase();
  if (!URL.canParse(input)) return input;
  const route = parseSharingPath(new URL(input));
  return route?.kind === 'invite' ? route.token : input;
}

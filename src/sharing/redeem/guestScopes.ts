import { asList, asRecord, asTrue, isRecord, type RawRecord } from '../../engine/records/coerce';
import { translate } from '../../i18n/translate';

/** One line of what the bot may do on its author's computer. */
export interface ScopeLine {
  kind: 'files' | 'browser' | 'apps' | 'local_ai' | 'approval' | 'closed';
  /** Of its text. */
  key: string;
  /** Folders or apps that are named. */
  names?: string[];
}

const namesIn = (list: unknown, most: number): string[] =>
  asList(list)
    .flatMap((name) => (typeof name === 'string' ? name.trim().slice(0, 120) : []))
    .filter(Boolean)
    .slice(0, most);

/** Empty where the invitation opens no computer. */
export function guestScopeLines(preview: RawRecord): ScopeLine[] {
  const places = [
    preview,
    asRecord(preview.capability_overrides),
    asRecord(preview.share_contents_v3),
  ];
  const isOpen = places
    .map((place) => place.allow_owner_bridge)
    .find((value) => typeof value === 'boolean');
  const scopes = places.map((place) => place.computer_scopes).find(isRecord);
  if (!isOpen || !scopes) return [];
  const [files, browser, apps, localAi] = [
    scopes.files,
    scopes.browser,
    scopes.apps,
    scopes.local_ai_subscriptions,
  ].map(asRecord);
  const lines: (ScopeLine | false)[] = [
    asTrue(files?.enabled) && {
      kind: 'files',
      key: files?.access === 'read_write' ? 'seq88.g_files_rw' : 'seq88.g_files_ro',
      names: namesIn(files?.folders, 3),
    },
    asTrue(browser?.enabled) && {
      kind: 'browser',
      key: browser?.mode === 'act' ? 'seq88.g_browser_act' : 'seq88.g_browser_browse',
    },
    asTrue(apps?.enabled) && {
      kind: 'apps',
      key: 'seq88.g_apps',
      names: namesIn(apps?.allowed, 4),
    },
    asTrue(localAi?.enabled) && { kind: 'local_ai', key: 'seq88.g_local_ai' },
    {
      kind: 'approval',
      key: scopes.approval_mode === 'trusted' ? 'seq88.g_trusted' : 'seq88.g_ask',
    },
    { kind: 'closed', key: 'seq88.g_closed' },
  ];
  return lines.filter((line) => line !== false);
}

export function guestScopeText({ key, names = [] }: ScopeLine): string {
  const text = translate(key);
  return names.length > 0 ? `${text}: ${names.join(', ')}` : text;
}

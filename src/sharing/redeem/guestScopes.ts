import type { GuestComputer } from '../../engine/records/invitation';
import { translate } from '../../i18n/translate';

/** One permission of the bot on its author's computer. */
export interface ScopeLine {
  kind: 'files' | 'browser' | 'apps' | 'local_ai' | 'approval' | 'closed';
  /** The translation key. */
  key: string;
  /** The names of the folders or apps. */
  names?: string[];
}

/** Returns an empty list if the invitation includes no access to a computer. */
export function guestScopeLines(computer: GuestComputer | null): ScopeLine[] {
  if (!computer) return [];
  const { files, browser, apps, hasLocalAi, isTrusted } = computer;
  const lines: (ScopeLine | false | null)[] = [
    files && {
      kind: 'files',
      key: files.canWrite ? 'seq88.g_files_rw' : 'seq88.g_files_ro',
      names: files.folders.slice(0, 3),
    },
    browser && {
      kind: 'browser',
      key: browser.canAct ? 'seq88.g_browser_act' : 'seq88.g_browser_browse',
    },
    apps && { kind: 'apps', key: 'seq88.g_apps', names: apps.slice(0, 4) },
    hasLocalAi && { kind: 'local_ai', key: 'seq88.g_local_ai' },
    { kind: 'approval', key: isTrusted ? 'seq88.g_trusted' : 'seq88.g_ask' },
    { kind: 'closed', key: 'seq88.g_closed' },
  ];
  return lines.filter((line) => line !== false && line !== null);
}

export function guestScopeText({ key, names = [] }: ScopeLine): string {
  const text = translate(key);
  return names.length > 0 ? `${text}: ${names.join(', ')}` : text;
}

import { Check, Lock } from 'lucide-react';
import type { GuestComputer } from '../../engine/records/invitation';
import { useI18n } from '../../i18n/I18nProvider';
import { translate } from '../../i18n/translate';

/** One permission of the bot on its author's computer. */
interface ScopeLine {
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

/**
 * Shows what the bot can do on its author's computer. Renders nothing if it has no access to the
 * computer.
 */
export function GuestScopeSummary({ computer }: { computer: GuestComputer | null }) {
  const { t } = useI18n();
  const lines = guestScopeLines(computer);
  if (lines.length === 0) return null;
  return (
    <section className="seq88-guest" data-seq88-guest="">
      <h3>{t('seq88.g_title')}</h3>
      <ul className="r19-rights">
        {lines.map((line) => {
          const Icon = line.kind === 'closed' ? Lock : Check;
          return (
            <li key={line.kind} data-seq88-guest-line={line.kind}>
              <Icon aria-hidden="true" />
              {guestScopeText(line)}
            </li>
          );
        })}
      </ul>
    </section>
  );
}

import { Check, Lock } from 'lucide-react';
import type { GuestComputer } from '../../engine/records/invitation';
import { useI18n } from '../../i18n/I18nProvider';
import { guestScopeLines, guestScopeText } from './guestScopes';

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

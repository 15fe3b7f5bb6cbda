/*
 * Shows how many private bots need a code, and mounts the gate for them only when the user expands
 * the line. The count comes from the shared catalog, while the expanded state is local and starts
 * closed.
 */
import { useState } from 'react';
import { useI18n } from '../../../i18n/I18nProvider';
import { privateBotsNeedingCode, useBotCatalog } from '../../../sharing/privateBots/botCatalog';
import { Screen } from '../../screens/Screen';

/** Private bots that still need an access code, collapsed into one line. */
export function LockedItems({ onBeforeOpen }: { onBeforeOpen: () => void }) {
  const { t } = useI18n();
  const [isOpen, setIsOpen] = useState(false);
  const { available, items } = useBotCatalog();
  // An unavailable catalog counts as 0, even if it still holds items.
  const count = available ? privateBotsNeedingCode(items).length : 0;
  // Must stay below the hooks, since React needs the same hooks on each render, including those
  // that draw nothing.
  if (count === 0) return null;
  return (
    <section className="mv4-locked" data-mv4-locked={count}>
      <button
        type="button"
        className="mv4-locked__head"
        data-mv4-locked-toggle=""
        aria-expanded={isOpen}
        onClick={() => setIsOpen(!isOpen)}
      >
        <span>{t('mv4.locked', { value0: count })}</span>{' '}
        <em>{isOpen ? t('mv4.hide') : t('mv4.show')}</em>
      </button>
      {isOpen && (
        <Screen name="PrivateBotsGate" as="background" props={{ variant: 'home', onBeforeOpen }} />
      )}
    </section>
  );
}

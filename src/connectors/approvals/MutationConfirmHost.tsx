import { Suspense, useEffect, useState } from 'react';
import { c9IntentFromLink, isC9IntentId } from '../../engine/approvalLinks';
import { onPageEvent } from '../../engine/pageEvents';
import { asRecord } from '../../engine/records/coerce';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { Spinner } from '../../shell/kit/Spinner';
import { readC9FromUrl, stripC9FromUrl } from './address';

const MutationConfirmLoader = lazyNamed(
  () => import('./MutationConfirmLoader'),
  'MutationConfirmLoader',
);

interface MutationConfirmHostProps {
  /** Whether somebody is signed in who could decide. */
  enabled: boolean;
}

/** The action that a click asks to confirm; null when the browser is to follow the link. */
function intentOfClick(event: MouseEvent): string | null {
  const { defaultPrevented, button, metaKey, ctrlKey, shiftKey, altKey, target } = event;
  if (defaultPrevented || button !== 0 || metaKey || ctrlKey || shiftKey || altKey) return null;
  const link = target instanceof Element ? target.closest('a[href]') : null;
  return link && c9IntentFromLink(link.getAttribute('href') ?? '', document.location.href);
}

/** Puts an action of a bot before the user, from wherever it is asked for. */
export function MutationConfirmHost({ enabled }: MutationConfirmHostProps) {
  const { t } = useI18n();
  const [intentId, setIntentId] = useState<string | null>(null);

  useEffect(() => {
    if (!enabled) return;
    setIntentId((open) => readC9FromUrl() ?? open);
    const stopHearing = onPageEvent('tolva:c9-approve', (detail) => {
      const asked = asRecord(detail).intentId;
      if (isC9IntentId(asked)) setIntentId(asked);
    });
    const followLink = (event: MouseEvent) => {
      const asked = intentOfClick(event);
      if (!asked) return;
      event.preventDefault();
      setIntentId(asked);
    };
    document.addEventListener('click', followLink, true);
    return () => {
      stopHearing();
      document.removeEventListener('click', followLink, true);
    };
  }, [enabled]);

  if (!intentId) return null;
  const close = () => {
    setIntentId(null);
    stripC9FromUrl();
  };
  return (
    <AppModal title={t('Подтвердите действие')} className="c9-modal558" onClose={close}>
      <Suspense fallback={<Spinner />}>
        <MutationConfirmLoader key={intentId} intentId={intentId} />
      </Suspense>
    </AppModal>
  );
}

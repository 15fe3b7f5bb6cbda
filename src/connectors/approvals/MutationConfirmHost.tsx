import { Suspense, useEffect, useState } from 'react';
import { c9IntentFromLink, c9IntentFromPath, isC9IntentId } from '../../engine/approvalLinks';
import { onPageEvent } from '../../engine/pageEvents';
import { asRecord } from '../../engine/records/coerce';
import { useI18n } from '../../i18n/I18nProvider';
import { replaceAddress } from '../../shell/device/replaceAddress';
import { AppModal } from '../../shell/kit/AppModal';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { Spinner } from '../../shell/kit/Spinner';

const MutationConfirmLoader = lazyNamed(
  () => import('./MutationConfirmLoader'),
  'MutationConfirmLoader',
);

/** Returns the id of the action that the page's address asks to confirm. */
function readC9FromUrl(): string | null {
  const { search, hash } = document.location;
  return c9IntentFromPath(search) ?? c9IntentFromPath(hash);
}

/** Removes the action from the address, so that a reload does not show it again. */
function stripC9FromUrl(): void {
  const url = new URL(document.location.href);
  url.searchParams.delete('c9');
  if (url.hash.startsWith('#c9=')) url.hash = '';
  if (url.href !== document.location.href) replaceAddress(window, url.href, window.history.state);
}

interface MutationConfirmHostProps {
  /** False while no user is signed in. */
  enabled: boolean;
}

/**
 * Returns the id of the action that the clicked link asks to confirm, or null if the browser
 * should handle the click.
 */
function getIntentIdFromClick(event: MouseEvent): string | null {
  const { defaultPrevented, button, metaKey, ctrlKey, shiftKey, altKey, target } = event;
  if (defaultPrevented || button !== 0 || metaKey || ctrlKey || shiftKey || altKey) return null;
  const link = target instanceof Element ? target.closest('a[href]') : null;
  return link && c9IntentFromLink(link.getAttribute('href') ?? '', document.location.href);
}

/**
 * Opens the confirmation dialog for a bot action, from a link, the page's address or a page
 * event.
 */
export function MutationConfirmHost({ enabled }: MutationConfirmHostProps) {
  const { t } = useI18n();
  const [intentId, setIntentId] = useState<string | null>(null);

  useEffect(() => {
    if (!enabled) return;
    setIntentId((open) => readC9FromUrl() ?? open);
    const stopListening = onPageEvent('tolva:c9-approve', (detail) => {
      const requestedId = asRecord(detail).intentId;
      if (isC9IntentId(requestedId)) setIntentId(requestedId);
    });
    const handleClick = (event: MouseEvent) => {
      const requestedId = getIntentIdFromClick(event);
      if (!requestedId) return;
      event.preventDefault();
      setIntentId(requestedId);
    };
    document.addEventListener('click', handleClick, true);
    return () => {
      stopListening();
      document.removeEventListener('click', handleClick, true);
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

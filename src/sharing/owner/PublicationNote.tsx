/*
 * Renders the state of the shared publication store as an error notice, a success notice or
 * nothing. A listing held in the store means that publishing is still to be done, so the retry
 * button hands that same listing back to publish. The component keeps no state of its own and
 * redraws when the store changes.
 */
import { emitPageEvent } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { SharingNotice } from '../SharingNotice';
import { publication, publish } from './publication';

/**
 * Shows whether the bot was published in the showcase, with a retry button or a link to the
 * listing.
 */
export function PublicationNote() {
  const { t } = useI18n();
  const { listing, slug, error, isPublishing } = useStore(publication, (state) => state);
  // Checked before the slug, so a listing that still waits hides the success notice.
  if (listing) {
    return (
      <SharingNotice tone="error" testId="publish">
        <p>{t('Ссылка готова, но бот ещё не на Витрине.')}</p>
        {error && <p>{error}</p>}
        <Button size="sm" disabled={isPublishing} onClick={() => publish(listing)}>
          {t('Повторить')}
        </Button>
      </SharingNotice>
    );
  }
  if (!slug) return null;
  return (
    <SharingNotice testId="published">
      <p>{t('Бот опубликован на Витрине.')}</p>
      <Button size="sm" onClick={() => emitPageEvent('tolva:r19', { view: 'bot', slug })}>
        {t('Посмотреть на Витрине')}
      </Button>
    </SharingNotice>
  );
}

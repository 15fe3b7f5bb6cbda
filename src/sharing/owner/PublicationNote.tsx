import { tell } from '../../engine/pageEvents';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { SharingNotice } from '../SharingNotice';

interface PublicationNoteProps {
  slug: string | null;
  error: string | null;
  isPublishing: boolean;
  retry: () => void;
}

/** Whether the bot stands in the showcase, and the way there. */
export function PublicationNote({ slug, error, isPublishing, retry }: PublicationNoteProps) {
  const { t } = useI18n();
  if (error || isPublishing) {
    return (
      <SharingNotice tone="error" testId="publish">
        <p>{t('Ссылка готова, но бот ещё не на Витрине.')}</p>
        {error && <p>{error}</p>}
        <Button size="sm" disabled={isPublishing} onClick={retry}>
          {t('Повторить')}
        </Button>
      </SharingNotice>
    );
  }
  if (!slug) return null;
  return (
    <SharingNotice testId="published">
      <p>{t('Бот опубликован на Витрине.')}</p>
      <Button size="sm" onClick={() => tell('tolva:r19', { view: 'bot', slug })}>
        {t('Посмотреть на Витрине')}
      </Button>
    </SharingNotice>
  );
}

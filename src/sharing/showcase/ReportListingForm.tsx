import { useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { TextArea } from '../../shell/kit/TextArea';
import { useAction } from '../../shell/kit/useAction';
import { showSharingToast } from '../SharingToastHost';
import { FailureNotice, failureCode } from './FailureNotice';
import type { Listing } from './listing';
import { SignInFirst } from './SignInFirst';
import { useAccount } from './useAccount';

/** What is sent, and what the reader presses. */
const reasons = {
  spam: 'Спам',
  fraud: 'Мошенничество',
  broken: 'Не работает',
  other: 'Другое',
};

interface ReportListingFormProps {
  listing: Listing;
  onDone: () => void;
}

/** Tells the keepers of the showcase that something is wrong with a bot. */
export function ReportListingForm({ listing, onDone }: ReportListingFormProps) {
  const { t } = useI18n();
  const [reason, setReason] = useState('broken');
  const [comment, setComment] = useState('');
  const { run, running, error } = useAction(failureCode);
  const send = async () => {
    await SharingApi.report(listing.slug, reason, comment.trim());
    showSharingToast(t('Спасибо, жалоба получена'));
    onDone();
  };
  const title = t('Пожаловаться');
  if (!useAccount()) {
    return (
      <SignInFirst
        title={title}
        why={t('Войдите по почте, чтобы отправить жалобу.')}
        intent={{ view: 'bot', slug: listing.slug }}
        onCancel={onDone}
      />
    );
  }
  return (
    <form
      className="r19-v2-form"
      onSubmit={(event) => {
        event.preventDefault();
        void run('send', send);
      }}
    >
      <h4>{title}</h4>
      <div className="r19-chips">
        {Object.entries(reasons).map(([id, label]) => (
          <button
            key={id}
            type="button"
            className="r19-chip"
            aria-pressed={reason === id}
            onClick={() => setReason(id)}
          >
            {t(label)}
          </button>
        ))}
      </div>
      <TextArea
        label={t('Комментарий')}
        placeholder={t('Необязательно')}
        maxLength={500}
        rows={2}
        value={comment}
        onChange={({ target }) => setComment(target.value)}
      />
      <FailureNotice code={error} />
      <div className="r19-v2-actions">
        <Button type="submit" variant="primary" disabled={running !== null}>
          {t('r20a.send')}
        </Button>
        <Button variant="ghost" onClick={onDone}>
          {t('Отмена')}
        </Button>
      </div>
    </form>
  );
}

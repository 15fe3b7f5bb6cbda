/*
 * Lets a user report a listing with one of four fixed reasons and an optional comment.
 * `ListingForm` provides the text field, the buttons and the sign-in prompt, and hands the trimmed
 * comment to `send`; the reason is held here.
 */
import { useState } from 'react';
import { SharingApi } from '../../engine/endpoints/sharing';
import { useI18n } from '../../i18n/I18nProvider';
import { showSharingToast } from '../SharingToastHost';
import { ListingForm } from './ListingForm';
import type { Listing } from './listing';

/** The keys are sent to the engine, the values are the labels. */
const reasons = {
  spam: 'Спам',
  fraud: 'Мошенничество',
  broken: 'Не работает',
  other: 'Другое',
};

interface ReportListingFormProps {
  listing: Listing;
  /**
   * Called both after a report was sent and when the user cancels.
   */
  onDone: () => void;
}

/** Reports a listing to the owner of this server. */
export function ReportListingForm({ listing, onDone }: ReportListingFormProps) {
  const { t } = useI18n();
  // One reason is selected from the start and a click can only replace it, so a report is not sent
  // without one.
  const [reason, setReason] = useState('broken');
  const send = async (comment: string) => {
    // If this rejects, the thanks and `onDone` are skipped, so the form stays open and the user
    // can try again.
    await SharingApi.report(listing.slug, reason, comment);
    showSharingToast(t('Спасибо, жалоба получена'));
    onDone();
  };
  return (
    <ListingForm
      title={t('Пожаловаться')}
      label={t('Комментарий')}
      submitLabel={t('r20a.send')}
      why={t('Войдите по почте, чтобы отправить жалобу.')}
      intent={{ view: 'bot', slug: listing.slug }}
      onSend={send}
      onCancel={onDone}
    >
      <p>{t('Жалобу прочтёт владелец этого Tolva, без вашего имени.')}</p>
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
    </ListingForm>
  );
}

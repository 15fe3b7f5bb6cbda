/*
 * Collects free text and sends it through the workspace engine. The text lives in a draft named
 * `feedback`, while `useAction` supplies the progress, error and success message around the send.
 * The dialog does not close itself after a success: it shows the message and waits for the user.
 */
import type { FormEvent } from 'react';
import { canSendReports } from '../../engine/endpoints/canSendReports';
import { sendFeedback } from '../../engine/endpoints/devices';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { Spinner } from '../../shell/kit/Spinner';
import { TextArea } from '../../shell/kit/TextArea';
import { useAction } from '../../shell/kit/useAction';
import { useQuery } from '../../shell/kit/useQuery';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useDraft } from './useDraft';
import './help.css';

export function FeedbackDialog({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { running, run, error, done } = useAction();
  const { text, type, clearSent } = useDraft('feedback');
  // Compared with `false` further down, so the warning stays hidden while the answer is still
  // unknown.
  const { answer: isAvailable } = useQuery('receiver', canSendReports);
  const isBusy = running !== null;
  // Text of spaces and line breaks trims to an empty string, which disables the button and stops
  // `submit`.
  const typed = text.trim();
  const submit = (event: FormEvent) => {
    event.preventDefault();
    if (!typed) return;
    void run(
      'send',
      async () => {
        // The draft is cleared after the send has succeeded. A rejected send skips that step, so
        // the user can try again without retyping. The engine gets the trimmed text, but
        // `clearSent` gets the untrimmed one, which is what the draft holds.
        await sendFeedback(engine.api, typed);
        clearSent(text);
      },
      t('Отзыв отправлен'),
    );
  };
  return (
    <AppModal title={t('Отправить отзыв')} className="decision460-modal" onClose={onClose}>
      <form className="help-page" onSubmit={submit}>
        {isAvailable === false && (
          <p role="alert">{t('Отсюда отзывы не отправляются: их некому получить.')}</p>
        )}
        <p>{t('Опишите идею или проблему. Не указывайте пароли, ключи, коды и личные данные.')}</p>
        <TextArea
          id="feedback-text"
          label={t('Ваш отзыв')}
          placeholder={t('Что улучшить в Tolva?')}
          rows={7}
          maxLength={6000}
          autoFocus
          value={text}
          onChange={({ target }) => type(target.value)}
        />
        {error && <FormError>{error}</FormError>}
        {done && <p role="status">{done}</p>}
        <footer className="dialog-actions">
          <Button variant="ghost" onClick={onClose}>
            {t('Отмена')}
          </Button>
          <Button variant="primary" type="submit" disabled={!typed || isBusy}>
            {isBusy && <Spinner />}
            {t('Отправить')}
          </Button>
        </footer>
      </form>
    </AppModal>
  );
}

import { CircleAlert } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import type { Retry } from '../tools/messages/branches';
import './FailedEnd.css';

interface FailedEndProps {
  retry?: Retry;
  stoppedByCap?: boolean;
}

/** Says that an answer broke off, or never began, and asks its question again. */
export function FailedEnd({ retry, stoppedByCap = false }: FailedEndProps) {
  const { t } = useI18n();
  const { engine, feed, sending } = useChat();
  const { ways } = useWorkspace();
  const isBusy = useStore(engine, (state) => state.busy);
  const ask = ({ question, isLast }: Retry) => {
    feed.pin();
    if (isLast) void engine.regenerateSeq65(question);
    // What was said since stays, and the question comes once more after it.
    else void sending.quickSend(question.rawText ?? question.text);
  };
  return (
    <div className="message-failed">
      <CircleAlert aria-hidden />
      {stoppedByCap ? (
        <Button variant="secondary" onClick={() => ways.onOpenSettings('usage')}>
          {t('Расходы и лимиты')}
        </Button>
      ) : (
        <strong>{t('Ошибка')}</strong>
      )}
      {retry && (
        <Button variant="secondary" disabled={isBusy} onClick={() => ask(retry)}>
          {t('Повторить')}
        </Button>
      )}
    </div>
  );
}

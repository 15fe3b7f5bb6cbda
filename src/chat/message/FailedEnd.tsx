import { CircleAlert } from 'lucide-react';
import type { Message } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import './FailedEnd.css';

interface FailedEndProps {
  question?: Message;
  stoppedByCap?: boolean;
}

/** Says that an answer broke off, or never began, and asks its question again. */
export function FailedEnd({ question, stoppedByCap = false }: FailedEndProps) {
  const { t } = useI18n();
  const { engine, feed } = useChat();
  const { ways } = useWorkspace();
  const isBusy = useStore(engine, (state) => state.busy);
  const retry = (asked: Message) => {
    feed.pin();
    void engine.regenerateSeq65(asked);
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
      {question && (
        <Button variant="secondary" disabled={isBusy} onClick={() => retry(question)}>
          {t('Повторить')}
        </Button>
      )}
    </div>
  );
}

import { CircleAlert } from 'lucide-react';
import type { Bot } from '../../engine/records/types';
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
  loanCode?: string;
}

/** Whether a bot that somebody lends could answer now. */
const isLentNow = (shared: Bot['shared'], code: string): boolean => {
  const isUsedUp = code === 'ERR_CAP_EXCEEDED' && (shared?.limit?.pct ?? 0) >= 100;
  return shared?.status === 'active' && !isUsedUp;
};

/** Says that an answer broke off, or never began, and asks its question again. */
export function FailedEnd({ retry, stoppedByCap = false, loanCode }: FailedEndProps) {
  const { t } = useI18n();
  const { engine, feed, sending } = useChat();
  const { callbacks } = useWorkspace();
  const isBusy = useStore(engine, (state) => state.busy);
  const canAnswer = useStore(
    engine,
    ({ selectedBot }) => !loanCode || isLentNow(selectedBot?.shared, loanCode),
  );
  const ask = ({ question, isLast }: Retry) => {
    feed.pin();
    if (isLast) void engine.regenerateSeq65(question);
    // What was said since stays, and the question comes once more after it.
    else void sending.quickSend(question.rawText ?? question.text);
  };
  return (
    <div className="message-failed">
      <CircleAlert aria-hidden />
      {loanCode ? (
        // What the person spends themselves has nothing to do with it.
        <strong>{t('Остановлено')}</strong>
      ) : stoppedByCap ? (
        <Button variant="secondary" onClick={() => callbacks.onOpenSettings('usage')}>
          {t('Расходы и лимиты')}
        </Button>
      ) : (
        <strong>{t('Ошибка')}</strong>
      )}
      {retry && canAnswer && (
        <Button variant="secondary" disabled={isBusy} onClick={() => ask(retry)}>
          {t('Повторить')}
        </Button>
      )}
    </div>
  );
}

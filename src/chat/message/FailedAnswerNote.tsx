import { CircleAlert } from 'lucide-react';
import type { Bot } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import type { Retry } from '../tools/messages/branches';
import './FailedAnswerNote.css';

interface FailedAnswerNoteProps {
  retry?: Retry;
  stoppedByCap?: boolean;
  loanCode?: string;
}

/**
 * Returns true if a bot that another user has lent can answer again: the loan is active and its
 * limit is not used up.
 */
const isLoanActive = (shared: Bot['shared'], code: string): boolean => {
  const isUsedUp = code === 'ERR_CAP_EXCEEDED' && (shared?.limit?.pct ?? 0) >= 100;
  return shared?.status === 'active' && !isUsedUp;
};

/**
 * Shown below an answer that failed or is incomplete, with a button that asks the question again.
 */
export function FailedAnswerNote({ retry, stoppedByCap = false, loanCode }: FailedAnswerNoteProps) {
  const { t } = useI18n();
  const { engine, feed, sending } = useChat();
  const { callbacks } = useWorkspace();
  const isBusy = useStore(engine, (state) => state.busy);
  const canAnswer = useStore(
    engine,
    ({ selectedBot }) => !loanCode || isLoanActive(selectedBot?.shared, loanCode),
  );
  const askAgain = ({ question, isLast }: Retry) => {
    feed.pin();
    if (isLast) void engine.regenerateSeq65(question);
    // Keeps the later messages and sends the question again at the end of the thread.
    else void sending.quickSend(question.rawText ?? question.text);
  };
  return (
    <div className="message-failed">
      <CircleAlert aria-hidden />
      {loanCode ? (
        // The bot belongs to another user, whose limit has stopped it. A link to this user's own
        // spending would not help.
        <strong>{t('Остановлено')}</strong>
      ) : stoppedByCap ? (
        <Button variant="secondary" onClick={() => callbacks.onOpenSettings('usage')}>
          {t('Расходы и лимиты')}
        </Button>
      ) : (
        <strong>{t('Ошибка')}</strong>
      )}
      {retry && canAnswer && (
        <Button variant="secondary" disabled={isBusy} onClick={() => askAgain(retry)}>
          {t('Повторить')}
        </Button>
      )}
    </div>
  );
}

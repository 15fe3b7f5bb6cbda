/*
 * Shows the handoff to a new chat either as an offer with a start button or as a running status.
 * It keeps no state: the phase and the error come from `handoff`, and its buttons call `start` and
 * `cancel` on the same object.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { Spinner } from '../../../shell/kit/Spinner';
import { isContextNearlyFull } from './contextUsage';
import type { SummaryHandoff } from './createHandoff';

/**
 * `disabled` affects only the start button, so a running summary can still be cancelled.
 */
interface HandoffPanelProps {
  percent: number | null;
  handoff: SummaryHandoff;
  disabled: boolean;
}

/** Continues the conversation in a new thread that starts with a summary of this one. */
export function HandoffPanel({ percent, handoff, disabled }: HandoffPanelProps) {
  const { t } = useI18n();
  const { phase, error, start, cancel } = handoff;
  // Any other phase shows the offer again, so after a failure the error appears below a button
  // that allows another try.
  const isRunning = phase === 'summarizing' || phase === 'moving';
  // Cancelling is offered only while the summary is being written. Once the phase is "moving", the
  // status remains without a button. The hint about a nearly full context is independent of the
  // phase.
  return (
    <div className="handoff-seq69" data-handoff-seq69={phase}>
      {isContextNearlyFull(percent) && (
        <strong>{t('Контекст почти заполнен — можно продолжить в чистом чате')}</strong>
      )}
      {isRunning ? (
        <div className="handoff-seq69__status">
          <span role="status">
            <Spinner />
            {t(phase === 'moving' ? 'Переносим в новый чат…' : 'Готовим выжимку…')}
          </span>
          {phase === 'summarizing' && (
            <Button variant="ghost" size="sm" onClick={cancel}>
              {t('Отмена')}
            </Button>
          )}
        </div>
      ) : (
        <>
          <p>
            {t(
              'Бот напишет короткую выжимку этого чата, и с неё начнётся новый чат с тем же ботом. Этот чат останется как есть.',
            )}
          </p>
          <Button
            className="handoff-seq69__go"
            data-handoff-go-seq69
            disabled={disabled}
            onClick={start}
          >
            {t('Сжать и продолжить в чистом чате')}
          </Button>
        </>
      )}
      {error && (
        <p className="context-error" role="alert">
          {error}
        </p>
      )}
    </div>
  );
}

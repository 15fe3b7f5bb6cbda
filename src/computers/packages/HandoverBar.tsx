/*
 * Shows one text and at most one button for the current state of a handover. It starts as waiting,
 * turns busy while the request runs, and then takes the outcome of `resumeHandover` as its new
 * state. After an error the user can press again, success offers the audit view instead, and a
 * forbidden outcome leaves no button.
 */
import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Spinner } from '../../shell/kit/Spinner';
import { useFocusAfterBusy } from '../../shell/kit/useFocusAfterBusy';
import { newRequestId } from '../shared/computersApi';
import { openComputersView } from '../shared/openComputersView';
import { type HandoverOutcome, resumeHandover } from './packagesApi';
import './HandoverBar.css';

interface HandoverBarProps {
  computerId: string;
  handoverId: string;
  /** Called when the bot has resumed. */
  onResumed?: () => void;
}

/**
 * A bar below the live screen while a bot waits for the user's help, with a button that lets the
 * bot continue.
 */
export function HandoverBar({ computerId, handoverId, onResumed }: HandoverBarProps) {
  const { t } = useI18n();
  const [state, setState] = useState<'waiting' | 'busy' | HandoverOutcome>('waiting');
  const frame = useFocusAfterBusy(state === 'busy');
  // Created once per mount through the initializer, so a retry after an error sends the same id
  // and can be recognized as the same request.
  const [requestId] = useState(() => newRequestId('ho_'));
  const waitingText = t(
    'Бот ждёт тебя: введи код или пройди проверку на экране, потом нажми «Готово, продолжай».',
  );
  // Busy keeps the waiting text, so the status paragraph does not change until there is an
  // outcome.
  const texts: Record<typeof state, string> = {
    waiting: waitingText,
    busy: waitingText,
    resumed: t('Спасибо! Бот продолжает.'),
    already_used: t('Уже продолжено — бот работает.'),
    forbidden: t('Ссылка открыта из другого аккаунта или устарела. Открой её из своего чата.'),
    error: t('Не отправилось. Нажми ещё раз.'),
  };
  // For the user it makes no difference which request let the bot continue, so both outcomes lead
  // to the audit button.
  const hasResumed = state === 'resumed' || state === 'already_used';

  async function resume(): Promise<void> {
    setState('busy');
    // There is no catch here: `resumeHandover` has to report a failure as an outcome, since a
    // rejection would leave the bar busy with its button disabled.
    const outcome = await resumeHandover(computerId, handoverId, requestId);
    setState(outcome);
    // Tests `outcome`, because `state` and `hasResumed` in this closure still hold the values from
    // the render in which the button was pressed.
    if (outcome === 'resumed' || outcome === 'already_used') onResumed?.();
  }

  return (
    <section
      ref={frame}
      tabIndex={-1}
      className={`seq66-handover is-${state}`}
      aria-label={t('Бот ждёт тебя')}
      data-pinned=""
      data-seq66-handover={state}
    >
      <p role="status">{texts[state]}</p>
      {hasResumed && (
        <Button data-seq66-handover-audit="" onClick={() => openComputersView('audit', computerId)}>
          {t('Что делал бот')}
        </Button>
      )}
      {!hasResumed && state !== 'forbidden' && (
        <Button
          variant="primary"
          data-seq66-handover-resume=""
          disabled={state === 'busy'}
          onClick={resume}
        >
          {state === 'busy' && <Spinner />}
          {t('Готово, продолжай')}
        </Button>
      )}
    </section>
  );
}

/*
 * Shows one running call as a live bar. The call store supplies the phase, and the phase picks the
 * status text, the icon and the position of the status, while the current activity of the bot
 * refines the text of the working phase. The voice switch and the discarding of a phrase act on
 * the call itself; hanging up and the settings go to the parent through callbacks.
 */
import { Mic, Settings2, TriangleAlert, Volume2, VolumeX } from 'lucide-react';
import { type MouseEvent, useState } from 'react';
import { flushSync } from 'react-dom';
import { useI18n } from '../../../i18n/I18nProvider';
import { translate } from '../../../i18n/translate';
import type { Selection } from '../../../shell/engineState/types';
import { Button } from '../../../shell/kit/Button';
import { IconButton } from '../../../shell/kit/IconButton';
import { useStore } from '../../../shell/kit/useStore';
import { ElapsedTime } from '../../speech/ElapsedTime';
import { HangUpButton } from '../HangUpButton';
import { workingText } from './callStatus';
import type { TurnsState } from './createTurnsCall';
import { TurnActions } from './TurnActions';
import { TurnNotes } from './TurnNotes';
import { useBotActivity } from './useBotActivity';
import { useTurnsCall } from './useTurnsCall';
import './turns.css';

/**
 * The phases "error" and "working" have no entry, because getTurnsCallStatus handles them before
 * it looks here. A new phase needs either an entry or a branch of its own there.
 */
const phaseTexts = {
  idle: 'Подключаем…',
  listening: 'Слушаем…',
  transcribing: 'Распознаём речь…',
  sending: 'Отправляем…',
  speaking: 'Бот говорит…',
};

function getTurnsCallStatus({ phase, problem }: TurnsState, doing: string | undefined): string {
  if (phase === 'error') return problem?.text ?? '';
  if (phase === 'working') return workingText(doing, 'Отправлено в чат · бот работает…');
  return translate(phaseTexts[phase]);
}

interface TurnsCallBarProps {
  target: Selection;
  onSettings: () => void;
  onEnd: () => void;
}

/**
 * The bar of a voice call in which the user and the bot speak in turns. The call runs while the
 * bar is mounted.
 */
export function TurnsCallBar({ target, onSettings, onEnd }: TurnsCallBarProps) {
  const { t } = useI18n();
  const call = useTurnsCall(target, onEnd);
  const state = useStore(call, (values) => values);
  const { doing } = useBotActivity(target.threadId);
  // Date.now is passed as a function, so React calls it for the first render and keeps the result.
  // Later renders do not restart the elapsed time.
  const [startedAt] = useState(Date.now);
  const { phase, isMuted } = state;

  const hangUp = ({ currentTarget }: MouseEvent) => {
    // The control is looked up before onEnd runs. Once the bar is removed from the page, its
    // button has no path to the surrounding element any more.
    const control = currentTarget.closest('.voice-call-control');
    // The synchronous render makes sure that the lines below see the page, and its focus, as they
    // are after the end of the call.
    flushSync(onEnd);
    // If the call had unsent text, that text was moved to the composer, which then has the focus
    // already.
    if (document.activeElement !== document.body) return;
    // Removing the focused button leaves the focus on the body. Moving it to the voice button lets
    // a keyboard user go on from the same place.
    control?.querySelector<HTMLElement>('.composer-voice')?.focus({ preventScroll: true });
  };

  const hasError = phase === 'error';
  // Built once and placed in one of two positions: before the settings button normally, below the
  // controls after an error.
  const status = (
    <span className="r19k-turns-bar__state">
      {hasError ? (
        <TriangleAlert aria-hidden="true" />
      ) : (
        <span className={`r19k-live-status__dot is-${phase}`} aria-hidden="true" />
      )}
      <span className="r19k-turns-bar__status" data-r19k-turns-status="">
        {getTurnsCallStatus(state, doing)}
      </span>
    </span>
  );

  return (
    <div
      className="live-call-bar r19k-turns-bar"
      role="status"
      aria-atomic="false"
      data-r19k-turns={phase}
      data-r19k-turns-count={state.turns}
    >
      <Mic aria-hidden="true" />
      <span className="r19k-turns-bar__mode">{t('По очереди')}</span>
      <ElapsedTime since={startedAt} isStopped={hasError} />
      {!hasError && status}
      <IconButton label={t('Настройки голоса')} onClick={onSettings}>
        <Settings2 aria-hidden="true" />
      </IconButton>
      <div className="live-call-bar__controls">
        <TurnActions call={call} phase={phase} />
        <Button size="sm" data-r19k-no-voice="" aria-pressed={isMuted} onClick={call.toggleVoice}>
          {isMuted ? <VolumeX aria-hidden="true" /> : <Volume2 aria-hidden="true" />}
          {isMuted ? t('Без голоса') : t('Озвучка')}
        </Button>
        <HangUpButton data-r19k-turns-end="" onClick={hangUp}>
          {t('Завершить · r19k')}
        </HangUpButton>
      </div>
      {hasError && status}
      <TurnNotes state={state} onDrop={call.discardPhrase} />
    </div>
  );
}

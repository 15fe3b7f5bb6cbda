/*
 * Shows the microphone button or, while recording or transcribing, the dictation panel, with the
 * status note below either. The dictation itself lives outside React and is looked up by thread;
 * the components read its store and call its methods. Separate hooks prepare the speech service,
 * stop recording on a hidden page and keep the keyboard focus. A change of bot or thread remounts
 * the whole control.
 */
import { Mic } from 'lucide-react';
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { isChatMuted, runningCalls } from '../../models/voice/muteChat';
import { preventFocusLoss } from '../../shell/kit/preventFocusLoss';
import { useJustChanged } from '../../shell/kit/useJustChanged';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { focusComposer } from '../composerState';
import type { Attachments, ComposerParts } from '../types';
import type { Dictation } from './createDictation';
import { DictationPanel } from './DictationPanel';
import type { DictationState } from './DictationSession';
import { DictationStatus } from './DictationStatus';
import { detachDictation, getDictation } from './dictations';
import { CompactLanguageChoice } from './LanguageChoice';
import { getSttService, resetSttServiceOnChange } from './sttService';
import './DictationControl.css';

interface DictationControlProps {
  parts: ComposerParts;
  attachments: Attachments;
}

/**
 * Looks up the speech service before the first dictation. Also transcribes a recording that has
 * waited for a service.
 */
function useSttService(dictation: Dictation): void {
  const { settingsStore } = useWorkspace();
  const config = useStore(settingsStore, (state) => state.config);
  useEffect(() => {
    // The reset has to come before the lookup, so that the lookup takes the changed settings into
    // account. A waiting recording is transcribed only if a service was found.
    resetSttServiceOnChange(config);
    void getSttService().then(({ serviceName }) => serviceName && dictation.transcribeWaiting());
  }, [config, dictation]);
}

/** Stops the recording when the page is hidden, so that nothing is recorded unnoticed. */
function useStopWhenHidden(dictation: Dictation): void {
  useEffect(() => {
    // Passed below as the listener options: its signal property is what addEventListener reads, so
    // one abort removes both listeners.
    const controller = new AbortController();
    const hide = () => dictation.hide();
    const onVisibility = () => document.visibilityState === 'hidden' && hide();
    document.addEventListener('visibilitychange', onVisibility, controller);
    window.addEventListener('pagehide', hide, controller);
    return () => controller.abort();
  }, [dictation]);
}

/** Keeps the keyboard focus in the control when a new phase replaces its buttons. */
function useStableFocus(phase: DictationState['phase']): RefObject<HTMLDivElement | null> {
  const container = useRef<HTMLDivElement>(null);
  const previousPhase = useRef(phase);
  useLayoutEffect(() => {
    // Also covers the first run, where both phases are equal, so mounting the control never takes
    // the focus.
    if (previousPhase.current === phase) return;
    previousPhase.current = phase;
    // The browser moves the focus to the body when the focused button is removed. If anything else
    // has the focus, the user is working there and it must stay.
    if (document.activeElement !== document.body) return;
    // The layout effect runs after the new phase is in the DOM, so the panel can be searched
    // already. Without a panel, as in the idle and error phases, the composer gets the focus.
    const next = container.current?.querySelector<HTMLElement>('.dictation-474__panel button');
    if (next) next.focus();
    else focusComposer();
  }, [phase]);
  return container;
}

function ThreadDictation({
  parts,
  attachments,
  threadId,
}: DictationControlProps & { threadId: string }) {
  const { t } = useI18n();
  // Looked up once per mount. This is correct only because the key in DictationControl mounts a
  // new instance for another bot or thread.
  const [dictation] = useState(() => getDictation(parts, attachments, threadId));
  const phase = useStore(dictation.state, (state) => state.phase);
  const isLive = useStore(dictation.state, (state) => state.isLive);
  // The error phase does not count as active, so the microphone is available again for a new
  // attempt while the status shows the failure.
  const isActive = phase === 'recording' || phase === 'transcribing';
  // A double click on the microphone must not end the dictation that it has started.
  const isNew = useJustChanged(isActive);
  // The bot would hear what the user dictates.
  const isInCall = useStore(runningCalls, isChatMuted);
  const container = useStableFocus(phase);
  useSttService(dictation);
  useStopWhenHidden(dictation);
  // The outer function is the effect and the inner one its cleanup, so the dictation is detached
  // when the control unmounts, not when it mounts.
  useEffect(() => () => detachDictation(parts, threadId), [parts, threadId]);

  return (
    <div
      className={`dictation-474 is-${phase}`}
      data-r19k-dictation={isLive ? 'live' : undefined}
      data-new={isNew}
      ref={container}
    >
      {isLive && phase === 'recording' && (
        <span className="visually-hidden">{t('идёт живая диктовка')}</span>
      )}
      {isActive ? (
        <DictationPanel dictation={dictation} />
      ) : (
        <>
          <button
            type="button"
            className="composer-dictation"
            aria-label={t('Начать диктовку в текст')}
            title={t('Диктовка в текст · Auto / RU / EN / DE / ES / FR')}
            disabled={!threadId || isInCall}
            onMouseDown={preventFocusLoss}
            onClick={dictation.start}
          >
            <Mic aria-hidden="true" />
          </button>
          <CompactLanguageChoice />
        </>
      )}
      <DictationStatus dictation={dictation} />
    </div>
  );
}

/** Dictates into the draft. Each thread has its own dictation. */
export function DictationControl({ parts, attachments }: DictationControlProps) {
  const botId = useStore(parts.engine, (state) => state.selection?.botId);
  // Without a selected thread this is an empty string, which disables the microphone button.
  const threadId = useStore(parts.engine, (state) => state.selection?.threadId) ?? '';
  // The key contains both ids, so a change of either discards the state of the old instance and
  // runs its cleanup.
  return (
    <ThreadDictation
      key={`${botId} ${threadId}`}
      parts={parts}
      attachments={attachments}
      threadId={threadId}
    />
  );
}

import { Mic } from 'lucide-react';
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { hear } from '../../engine/pageEvents';
import { asRecord } from '../../engine/records/coerce';
import { useI18n } from '../../i18n/I18nProvider';
import { keepFocus } from '../../shell/kit/keepFocus';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { focusComposer } from '../composerState';
import type { Attachments, ComposerParts } from '../types';
import { createDictation, type Dictation } from './createDictation';
import { DictationPanel } from './DictationPanel';
import { DictationStatus } from './DictationStatus';
import type { DictationState } from './desk';
import { dictatedMessage } from './dictatedMessage';
import { LanguageMark } from './LanguageChoice';
import { forgetSttService, getSttService } from './sttStatus';
import './DictationControl.css';

interface DictationControlProps {
  parts: ComposerParts;
  attachments: Attachments;
}

/** Whoever changes the voice settings may have connected a service, or taken it away. */
function useSttService(): void {
  const { settingsStore } = useWorkspace();
  const config = useStore(settingsStore, (state) => state.config);
  const last = useRef(config);
  useEffect(() => {
    if (last.current && last.current !== config) forgetSttService();
    last.current = config;
    void getSttService();
  }, [config]);
}

/** No recording goes on unseen, nor for somebody else. */
function useEndings(dictation: Dictation): void {
  useEffect(() => {
    const end = new AbortController();
    const hide = () => dictation.hide();
    const onVisibility = () => document.visibilityState === 'hidden' && hide();
    document.addEventListener('visibilitychange', onVisibility, end);
    window.addEventListener('pagehide', hide, end);
    const stopHearing = hear('tolva:signed-out', (detail) => {
      if (asRecord(detail).reason === 'signed-out') dictation.cancel();
    });
    return () => {
      end.abort();
      stopHearing();
      dictation.leave();
    };
  }, [dictation]);
}

/** The buttons come and go with the recording. Whoever uses them by keyboard keeps a place. */
function useSteadyPlace(phase: DictationState['phase']): RefObject<HTMLDivElement | null> {
  const root = useRef<HTMLDivElement>(null);
  const last = useRef(phase);
  useLayoutEffect(() => {
    if (last.current === phase) return;
    last.current = phase;
    if (document.activeElement !== document.body) return;
    const next = root.current?.querySelector<HTMLElement>('.dictation-474__panel button');
    if (next) next.focus();
    else focusComposer();
  }, [phase]);
  return root;
}

function ThreadDictation({
  parts,
  attachments,
  threadId,
}: DictationControlProps & { threadId: string }) {
  const { t } = useI18n();
  const [dictation] = useState(() =>
    createDictation(dictatedMessage(parts, attachments, threadId)),
  );
  const phase = useStore(dictation.state, (state) => state.phase);
  const isLive = useStore(dictation.state, (state) => state.isLive);
  const isAtWork = phase === 'recording' || phase === 'transcribing';
  const root = useSteadyPlace(phase);
  useSttService();
  useEndings(dictation);

  return (
    <div
      className={`dictation-474 is-${phase}`}
      data-r19k-dictation={isLive ? 'live' : undefined}
      ref={root}
    >
      {isLive && phase === 'recording' && (
        <span className="visually-hidden">{t('идёт живая диктовка')}</span>
      )}
      {isAtWork ? (
        <DictationPanel dictation={dictation} />
      ) : (
        <>
          <button
            type="button"
            className="composer-dictation"
            aria-label={t('Начать диктовку в текст')}
            title={t('Диктовка в текст · Auto / RU / EN / DE / ES / FR')}
            disabled={!threadId}
            onMouseDown={keepFocus}
            onClick={dictation.start}
          >
            <Mic aria-hidden="true" />
          </button>
          <LanguageMark />
        </>
      )}
      <DictationStatus dictation={dictation} />
    </div>
  );
}

/** Speaks into the message that is being written. Each thread has its own. */
export function DictationControl({ parts, attachments }: DictationControlProps) {
  const botId = useStore(parts.engine, (state) => state.selection?.botId);
  const threadId = useStore(parts.engine, (state) => state.selection?.threadId) ?? '';
  return (
    <ThreadDictation
      key={`${botId} ${threadId}`}
      parts={parts}
      attachments={attachments}
      threadId={threadId}
    />
  );
}

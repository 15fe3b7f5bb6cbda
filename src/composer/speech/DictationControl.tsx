import { Mic } from 'lucide-react';
import { type RefObject, useEffect, useLayoutEffect, useRef, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { preventFocusLoss } from '../../shell/kit/preventFocusLoss';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { focusComposer } from '../composerState';
import type { Attachments, ComposerParts } from '../types';
import type { Dictation } from './createDictation';
import { DictationPanel } from './DictationPanel';
import { DictationStatus } from './DictationStatus';
import type { DictationState } from './desk';
import { leaveDictation, takeDictation } from './keptDictations';
import { LanguageMark } from './LanguageChoice';
import { getSttService, noticeSettings } from './sttStatus';
import './DictationControl.css';

interface DictationControlProps {
  parts: ComposerParts;
  attachments: Attachments;
}

/** Finds out ahead who listens. A recording that had to wait for a service becomes text. */
function useSttService(dictation: Dictation): void {
  const { settingsStore } = useWorkspace();
  const config = useStore(settingsStore, (state) => state.config);
  useEffect(() => {
    noticeSettings(config);
    void getSttService().then(({ listener }) => listener && dictation.serve());
  }, [config, dictation]);
}

/** No recording goes on unseen. */
function useEndings(dictation: Dictation): void {
  useEffect(() => {
    const end = new AbortController();
    const hide = () => dictation.hide();
    const onVisibility = () => document.visibilityState === 'hidden' && hide();
    document.addEventListener('visibilitychange', onVisibility, end);
    window.addEventListener('pagehide', hide, end);
    return () => end.abort();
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
  const [dictation] = useState(() => takeDictation(parts, attachments, threadId));
  const phase = useStore(dictation.state, (state) => state.phase);
  const isLive = useStore(dictation.state, (state) => state.isLive);
  const isAtWork = phase === 'recording' || phase === 'transcribing';
  const root = useSteadyPlace(phase);
  useSttService(dictation);
  useEndings(dictation);
  useEffect(() => () => leaveDictation(parts, threadId), [parts, threadId]);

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
            onMouseDown={preventFocusLoss}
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

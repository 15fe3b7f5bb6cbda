import { X } from 'lucide-react';
import { useEffect, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { IconButton } from '../../shell/kit/IconButton';
import { keepFocus } from '../../shell/kit/keepFocus';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import type { Dictation } from './createDictation';
import { LanguageChoice } from './LanguageChoice';

function formatMmSs(ms: number): string {
  const seconds = Math.floor(ms / 1000);
  return `${Math.floor(seconds / 60)}:${String(seconds % 60).padStart(2, '0')}`;
}

function Elapsed({ since }: { since: number }) {
  const [now, setNow] = useState(Date.now);
  useEffect(() => {
    const timer = setInterval(() => setNow(Date.now()), 250);
    return () => clearInterval(timer);
  }, []);
  // The panel is read out when it changes, but not each second.
  return (
    <span role="timer" aria-live="off" className="dictation-474__time">
      {formatMmSs(Math.max(0, now - since))}
    </span>
  );
}

/** Stands in the composer while somebody speaks, and until the text is there. */
export function DictationPanel({ dictation }: { dictation: Dictation }) {
  const { t } = useI18n();
  const isRecording = useStore(dictation.state, (state) => state.phase === 'recording');
  const startedAt = useStore(dictation.state, (state) => state.startedAt);
  const listener = useStore(dictation.state, (state) => state.listener);
  return (
    <div className="dictation-474__panel" role="status">
      {isRecording ? (
        <>
          <span className="dictation-474__pulse" aria-hidden="true" />
          <Elapsed since={startedAt} />
        </>
      ) : (
        <>
          <span className="dictation-474__working">
            <Spinner />
          </span>
          {t('Распознаём…')}
        </>
      )}
      <span className="dictation-474__listener">
        {listener === null && t('Только запись, без текста')}
        {listener && t('Слушает {value0}', { value0: listener })}
      </span>
      <LanguageChoice disabled={!isRecording} />
      {isRecording && (
        <Button
          size="sm"
          className="dictation-474__insert"
          onMouseDown={keepFocus}
          onClick={dictation.finish}
        >
          {t('Стоп / Вставить')}
        </Button>
      )}
      <IconButton
        label={t('Отменить диктовку')}
        className="dictation-474__cancel"
        onMouseDown={keepFocus}
        onClick={dictation.cancel}
      >
        <X aria-hidden="true" />
      </IconButton>
    </div>
  );
}

import { X } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { IconButton } from '../../shell/kit/IconButton';
import { preventFocusLoss } from '../../shell/kit/preventFocusLoss';
import { Spinner } from '../../shell/kit/Spinner';
import { useStore } from '../../shell/kit/useStore';
import type { Dictation } from './createDictation';
import { ElapsedTime } from './ElapsedTime';
import { LanguageChoice } from './LanguageChoice';

/** Stands in the composer while somebody speaks, and until the text is there. */
export function DictationPanel({ dictation }: { dictation: Dictation }) {
  const { t } = useI18n();
  const isRecording = useStore(dictation.state, (state) => state.phase === 'recording');
  const startedAt = useStore(dictation.state, (state) => state.startedAt);
  const listener = useStore(dictation.state, (state) => state.listener);
  const hasText = listener !== null;
  return (
    <div className="dictation-474__panel" role="status">
      {isRecording ? (
        <>
          <span className="dictation-474__pulse" aria-hidden="true" />
          <ElapsedTime since={startedAt} className="dictation-474__time" />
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
        {!hasText && t('Только запись, без текста')}
        {listener && t('Слушает {value0}', { value0: listener })}
      </span>
      {hasText && <LanguageChoice disabled={!isRecording} />}
      {isRecording && (
        <Button
          size="sm"
          className="dictation-474__insert"
          onMouseDown={preventFocusLoss}
          onClick={dictation.finish}
        >
          {hasText ? t('Стоп / Вставить') : t('r20a.stop')}
        </Button>
      )}
      <IconButton
        label={t('Отменить диктовку')}
        className="dictation-474__cancel"
        onMouseDown={preventFocusLoss}
        onClick={dictation.cancel}
      >
        <X aria-hidden="true" />
      </IconButton>
    </div>
  );
}

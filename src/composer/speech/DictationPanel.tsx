/*
 * Shows a running dictation: a pulse and the elapsed time while recording, then a spinner while
 * the text is recognised. Everything displayed comes from the dictation store, and the buttons
 * call the dictation directly. Stopping is offered only during the recording, whereas cancelling
 * stays possible in both phases.
 */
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

/** Replaces the dictation button during the recording and the transcription. */
export function DictationPanel({ dictation }: { dictation: Dictation }) {
  const { t } = useI18n();
  const isRecording = useStore(dictation.state, (state) => state.phase === 'recording');
  const startedAt = useStore(dictation.state, (state) => state.startedAt);
  const serviceName = useStore(dictation.state, (state) => state.serviceName);
  // Only null means that the sound is recorded without a transcription. The initial undefined
  // passes this check, so the language choice is shown, but there is no name to display yet.
  const canTranscribe = serviceName !== null;
  // The language can be changed only until the recording ends; during the transcription the choice
  // stays visible but disabled. Without a service it is left out, and the stop button gets a label
  // that does not promise text.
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
        {!canTranscribe && t('Только запись, без текста')}
        {serviceName && t('Слушает {value0}', { value0: serviceName })}
      </span>
      {canTranscribe && <LanguageChoice disabled={!isRecording} />}
      {isRecording && (
        <Button
          size="sm"
          className="dictation-474__insert"
          onMouseDown={preventFocusLoss}
          onClick={dictation.finish}
        >
          {canTranscribe ? t('Стоп / Вставить') : t('r20a.stop')}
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

/*
 * Shows the note of a dictation and, after an error, the ways to go on. The recording can be
 * attached if there is one, and a retry appears if the session stored one. The voice settings are
 * offered for a known failure other than 'prepare' and 'cap-reached'. The whole state is read at
 * once, because nearly every part of the output combines several fields.
 */
import { Check, X } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { openVoiceSettings } from '../../models/voice/openVoiceSettings';
import { Button } from '../../shell/kit/Button';
import { IconButton } from '../../shell/kit/IconButton';
import { useStore } from '../../shell/kit/useStore';
import type { Dictation } from './createDictation';

export function DictationStatus({ dictation }: { dictation: Dictation }) {
  const { t } = useI18n();
  const { phase, note, failure, retry, audio } = useStore(dictation.state, (state) => state);
  // A session without a note has nothing to report, so no empty status box or close button
  // remains.
  if (!note) return null;
  const isError = phase === 'error';
  // A retry of live dictation gets its own class and data attributes; other errors keep the
  // general ones.
  const isLiveRetry = isError && retry?.isLive;
  // Compares the untranslated text, so it works in every interface language. It depends on how
  // DONE in DictationSession begins: the note about an unplugged microphone starts differently and
  // gets no check mark.
  const isDone = phase === 'idle' && note.text.startsWith('Готово');
  return (
    <div
      className={`dictation-474__status${isLiveRetry ? ' r19k-dictation-note' : ''}`}
      role={isError ? 'alert' : 'status'}
      data-r19k-stt-error={isLiveRetry ? '' : undefined}
      data-r13-stt-error={isError ? (failure ?? '') : undefined}
    >
      {isDone && <Check aria-hidden="true" />}
      <span className="dictation-474__note">{t(note.text, note.values)}</span>
      {isError && (
        <span className="dictation-474__help">
          {audio && (
            <Button size="sm" variant="ghost" onClick={dictation.attachAudio}>
              {t('Прикрепить аудио')}
            </Button>
          )}
          {retry && (
            <Button
              size="sm"
              {...{ [retry.isLive ? 'data-r19k-stt-retry' : 'data-r13-stt-retry']: '' }}
              onClick={dictation.retry}
            >
              {t('Повторить')}
            </Button>
          )}
          {failure && failure !== 'prepare' && failure !== 'cap-reached' && (
            <Button
              size="sm"
              variant="ghost"
              className="r13-voice-setup"
              data-r13-voice-setup=""
              onClick={() => openVoiceSettings()}
            >
              {t('Настроить голос')}
            </Button>
          )}
        </span>
      )}
      {phase !== 'recording' && phase !== 'transcribing' && (
        <IconButton label={t('Закрыть сообщение диктовки')} onClick={dictation.dismiss}>
          <X aria-hidden="true" />
        </IconButton>
      )}
    </div>
  );
}

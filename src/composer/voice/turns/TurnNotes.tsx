/*
 * Shows the words heard in a call, who listens or speaks, and hints for when the call is stuck.
 * The state of the call decides which parts appear: useHelper derives the name of the helper from
 * phase, listener and voice, and the component adds buttons that open the voice settings or drop
 * the kept words. The hints are independent, so several can stand together.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import { openVoiceSettings } from '../../../models/voice/openVoiceSettings';
import { ttsProviderLabel } from '../../../models/voice/voiceProviders';
import { Button } from '../../../shell/kit/Button';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { knownListener } from '../../speech/sttStatus';
import { callsOf } from '../callState';
import type { TurnsState } from './createTurnsCall';

/** Who listens or speaks at this moment: a service, or the browser itself. */
function useHelper({ phase, listener, voice }: TurnsState): string | null {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // An empty provider stands in until the configuration is there.
  const provider = useStore(callsOf(engine), ({ config }) => config?.tts.provider ?? '');
  // On a slow device the call begins before the engine has said who it is.
  const known = useStore(knownListener, (name) => name);
  // The listener named by the call itself wins over the generally known one.
  const name = listener ?? known;
  const isHearing = phase === 'listening' || phase === 'transcribing';
  // If no name is known yet, the next check returns null, because the phase is not speaking.
  if (isHearing && name) return t('Слушает {value0}', { value0: name });
  if (phase !== 'speaking' || !voice || voice === 'none') return null;
  // A voice other than 'tts' is the browser's own. Either name is passed through the translation
  // before it is put into the sentence.
  const speaker = voice === 'tts' ? ttsProviderLabel(provider) : 'ваш браузер';
  return t('Говорит {value0}', { value0: t(speaker) });
}

/** The words of the call, and what helps when it does not go on. */
export function TurnNotes({ state, onDrop }: { state: TurnsState; onDrop: () => void }) {
  const { t } = useI18n();
  const helper = useHelper(state);
  // Heard words stay visible after an error; their block disappears only if the phase is 'error'
  // and nothing was heard. In other phases it stays even when both the words and the helper are
  // empty.
  const { phase, heard, problem, isReplyLate, voice } = state;
  return (
    <>
      {(heard || phase !== 'error') && (
        <div className="r19k-turns-bar__words">
          {heard && (
            <span className="r19j-live-caption" data-r19k-turns-heard="">
              «{heard}»
            </span>
          )}
          <span className="r19k-turns-bar__helper">{helper}</span>
        </div>
      )}
      {isReplyLate && <p>{t('Бот ещё работает. Его ответ появится в чате.')}</p>}
      {voice === 'none' && (
        <p>
          {t('На этом устройстве нет голоса. Ответ — в чате.')}{' '}
          <Button size="sm" variant="ghost" onClick={() => openVoiceSettings()}>
            {t('Настроить голос')}
          </Button>
        </p>
      )}
      {problem?.isKept && (
        <p>
          {t('Сказанное сохранено.')}{' '}
          <Button size="sm" variant="ghost" onClick={onDrop}>
            {t('Сказать заново')}
          </Button>
        </p>
      )}
      {problem?.needsService && (
        <p>
          <Button size="sm" onClick={() => openVoiceSettings()}>
            {t('Настроить голос')}
          </Button>
        </p>
      )}
    </>
  );
}

import { useI18n } from '../../../i18n/I18nProvider';
import { openVoiceSettings } from '../../../models/voice/openVoiceSettings';
import { ttsProviderLabel } from '../../../models/voice/voiceProviders';
import { Button } from '../../../shell/kit/Button';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { cachedSttServiceName } from '../../speech/sttService';
import { getCallStore } from '../callStore';
import type { TurnsState } from './createTurnsCall';

/** Returns a text with the name of the service, or the browser, that is listening or speaking. */
function useActiveServiceText({ phase, serviceName, voice }: TurnsState): string | null {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const provider = useStore(getCallStore(engine), ({ config }) => config?.tts.provider ?? '');
  // The call may start before the name of its speech service is loaded. The name is then read
  // from the cache as soon as it is there.
  const cachedName = useStore(cachedSttServiceName, (name) => name);
  const name = serviceName ?? cachedName;
  const isHearing = phase === 'listening' || phase === 'transcribing';
  if (isHearing && name) return t('Слушает {value0}', { value0: name });
  if (phase !== 'speaking' || !voice || voice === 'none') return null;
  const speaker = voice === 'tts' ? ttsProviderLabel(provider) : 'ваш браузер';
  return t('Говорит {value0}', { value0: t(speaker) });
}

/** The recognised text of the call, and the actions that help after an error. */
export function TurnNotes({ state, onDrop }: { state: TurnsState; onDrop: () => void }) {
  const { t } = useI18n();
  const serviceText = useActiveServiceText(state);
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
          <span className="r19k-turns-bar__helper">{serviceText}</span>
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

/*
 * Shows a running call: whom the user talks to, the elapsed time, the captions and the controls.
 * The bar keeps no state of its own. Its sound, mute and hang-up buttons call methods of the call
 * store, and changes of that store come back through `useStore`. Only the settings button goes to
 * the parent, through `onSettings`.
 */
import { AudioLines, Mic, MicOff, Settings2, Volume2 } from 'lucide-react';
import type { LiveCall } from '../../engine/endpoints/live';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { IconButton } from '../../shell/kit/IconButton';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { ElapsedTime } from '../speech/ElapsedTime';
import type { CallStore } from './callStore';
import { HangUpButton } from './HangUpButton';
import { LiveCallStatusLine } from './turnsCall/LiveCallStatusLine';

interface LiveCallBarProps {
  calls: CallStore;
  /**
   * Passed beside the store, because the `call` in the store may be null and the bar cannot be
   * drawn without one.
   */
  call: LiveCall;
  onSettings: () => void;
}

export function LiveCallBar({ calls, call, onSettings }: LiveCallBarProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // Takes the whole state, because the bar shows nearly all of it, including captions that change
  // while somebody speaks.
  const { startedAt, hasSound, isMuted, isBusy, isSoundBlocked, error, transcript } = useStore(
    calls,
    (state) => state,
  );
  const selection = useStore(engine, (state) => state.selection);
  // A call that names its bot keeps showing that bot when the user selects another one. A call
  // without a bot id follows the selection.
  const botId = call.botId ?? selection?.botId;
  // Stays undefined while the bot is not in the list, and the heading then uses its fixed fallback
  // name.
  const name = useStore(engine, (state) => state.bots.find(({ id }) => id === botId)?.name);
  // Missing sound alone does not mean that the call runs elsewhere, because it may also be missing
  // while the store is busy. The note therefore waits until `isBusy` is false, and it gives way to
  // an error.
  const isElsewhere = !hasSound && !isBusy;
  return (
    <div className="live-call-bar" role="status">
      <AudioLines aria-hidden="true" />
      <span className="live-call-bar__name">
        {t('На связи с {value0}', { value0: name ?? 'Tolva' })}
      </span>
      <ElapsedTime since={startedAt} />
      {isSoundBlocked && (
        <Button
          size="sm"
          className="r19j-sound-unlock"
          data-r19j-sound-unlock=""
          onClick={calls.playSound}
        >
          <Volume2 aria-hidden="true" />
          {t('Включить звук')}
        </Button>
      )}
      {transcript.caption && (
        // Screen readers do not announce the captions, because their users hear the voice itself.
        <p className="r19j-live-caption" data-r19j-live-caption="" aria-live="off">
          {transcript.caption}
        </p>
      )}
      {selection && (
        <LiveCallStatusLine
          target={{
            botId: call.botId ?? selection.botId,
            threadId: call.threadId ?? selection.threadId,
            callId: call.id,
          }}
          heard={transcript.heard}
          phrase={transcript.phrase || transcript.lastPhrase}
        />
      )}
      <div className="live-call-bar__controls">
        <IconButton label={t('Настройки голоса')} onClick={onSettings}>
          <Settings2 aria-hidden="true" />
        </IconButton>
        <Button
          size="sm"
          aria-label={isMuted ? t('Включить микрофон') : t('Выключить микрофон')}
          aria-pressed={isMuted}
          onClick={calls.toggleMute}
        >
          {isMuted ? <MicOff aria-hidden="true" /> : <Mic aria-hidden="true" />}
          {isMuted ? t('Включить') : t('Мьют')}
        </Button>
        <HangUpButton disabled={isBusy} onClick={calls.hangUp}>
          {t('Завершить звонок')}
        </HangUpButton>
      </div>
      {isElsewhere && !error && (
        <p className="live-call-bar__note">
          {t('Звук этого звонка — в другом окне или на другом устройстве.')}
        </p>
      )}
      {error && (
        <p className="live-call-bar__note" role="alert">
          {error}
        </p>
      )}
    </div>
  );
}

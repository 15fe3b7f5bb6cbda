/*
 * Reads one answer aloud as soon as it is mounted, unless the chat is muted. It first waits for
 * the speech rate, then tries the speech service and falls back to the device's voice. Both voices
 * share one button, which stops whichever is playing, or resumes the sound of the service if that
 * is held back.
 */
import { Square, Volume2 } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { speakableText } from '../../composer/voice/turnsCall/speakableText';
import { speakWithBrowser } from '../../composer/voice/turnsCall/speakWithBrowser';
import { ttsSpeak656 } from '../../engine/endpoints/media';
import { useI18n } from '../../i18n/I18nProvider';
import { isChatMuted } from '../../models/voice/muteChat';
import { getSpeechRate } from '../../models/voice/speechRate';
import { useSound } from '../../models/voice/useSound';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import './SpokenAnswer.css';

/** Speaks with the browser's own speech synthesis. */
function useDeviceVoice() {
  const [isSpeaking, setIsSpeaking] = useState(false);
  // One controller serves the whole life of the component and is never renewed. After the first
  // `end`, `hasEnded` stays true and a later `read` gets a signal that is already aborted.
  const abortController = useRef(new AbortController());
  const read = async (text: string, rate: number) => {
    const { signal } = abortController.current;
    const onStart = () => setIsSpeaking(true);
    await speakWithBrowser(speakableText(text), { rate, signal, onStart });
    setIsSpeaking(false);
  };
  return {
    isSpeaking,
    read,
    end: () => abortController.current.abort(),
    hasEnded: () => abortController.current.signal.aborted,
  };
}

/** Reads an answer aloud. Stops when the user opens another thread. */
export function SpokenAnswer({ text }: { text: string }) {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  const threadId = useStore(engine, (state) => state.selection?.threadId);
  const { state, play, resume, stop } = useSound();
  const deviceVoice = useDeviceVoice();

  const speak = useEffectEvent(async () => {
    if (isChatMuted()) return;
    const rate = await getSpeechRate(engine.get().selectedBot, settingsStore);
    // The user has opened another thread meanwhile.
    if (deviceVoice.hasEnded()) return;
    // If the speech service fails, the device's voice reads the text. The settings show the
    // reason of the failure.
    await play(() => ttsSpeak656(engine.api, { text }), rate).catch(() =>
      deviceVoice.read(text, rate),
    );
  });
  // Either voice may be the one speaking, so both are stopped. The abort also tells a `speak` that
  // still waits for the rate not to begin.
  const end = () => {
    stop();
    deviceVoice.end();
  };
  const stopSpeaking = useEffectEvent(end);
  // Runs on mount only, so a changed `text` does not start a second reading.
  useEffect(() => void speak(), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: stops speaking when another thread opens
  useEffect(() => () => stopSpeaking(), [threadId]);

  const isPlaying = state === 'playing' || deviceVoice.isSpeaking;
  // The device's voice does not change `state`, so 'idle' alone does not mean silence.
  if (state === 'idle' && !isPlaying) return null;
  return (
    <div className="spoken-answer">
      <Button size="sm" onClick={isPlaying ? end : resume}>
        {isPlaying ? <Square aria-hidden="true" /> : <Volume2 aria-hidden="true" />}
        {isPlaying ? t('r20a.stop') : t('Включить звук')}
      </Button>
    </div>
  );
}

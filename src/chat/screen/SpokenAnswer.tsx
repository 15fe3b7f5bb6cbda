import { Square, Volume2 } from 'lucide-react';
import { useEffect, useEffectEvent, useRef, useState } from 'react';
import { speakableText } from '../../composer/voice/turns/speakableText';
import { speakWithBrowser } from '../../composer/voice/turns/speakWithBrowser';
import { ttsSpeak656 } from '../../engine/endpoints/media';
import { useI18n } from '../../i18n/I18nProvider';
import { isChatSilent } from '../../models/voice/callVoice';
import { readSpeechRate } from '../../models/voice/speechRate';
import { useSound } from '../../models/voice/useSound';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import './SpokenAnswer.css';

/** The voice of the device itself. */
function useOwnVoice() {
  const [isSpeaking, setIsSpeaking] = useState(false);
  const reading = useRef(new AbortController());
  const read = async (text: string, rate: number) => {
    const { signal } = reading.current;
    const onStart = () => setIsSpeaking(true);
    await speakWithBrowser(speakableText(text), { rate, signal, onStart });
    setIsSpeaking(false);
  };
  return { isSpeaking, read, end: () => reading.current.abort() };
}

/** Reads an answer aloud, as long as its thread is open. */
export function SpokenAnswer({ text }: { text: string }) {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  const threadId = useStore(engine, (state) => state.selection?.threadId);
  const { state, play, resume, stop } = useSound();
  const ownVoice = useOwnVoice();

  const speak = useEffectEvent(async () => {
    if (isChatSilent()) return;
    const rate = await readSpeechRate(engine.get().selectedBot, settingsStore);
    // Why there is no other voice stands in the settings, beside the voice.
    await play(() => ttsSpeak656(engine.api, { text }), rate).catch(() =>
      ownVoice.read(text, rate),
    );
  });
  const end = () => {
    stop();
    ownVoice.end();
  };
  const beQuiet = useEffectEvent(end);
  useEffect(() => void speak(), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another thread ends what is read
  useEffect(() => () => beQuiet(), [threadId]);

  const isPlaying = state === 'playing' || ownVoice.isSpeaking;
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

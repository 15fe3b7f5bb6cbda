import { Square, Volume2 } from 'lucide-react';
import { useEffect, useEffectEvent } from 'react';
import { ttsSpeak656 } from '../../engine/endpoints/media';
import { useI18n } from '../../i18n/I18nProvider';
import { isChatSilent } from '../../models/voice/callVoice';
import { readSpeechRate } from '../../models/voice/speechRate';
import { useSound } from '../../models/voice/useSound';
import { Button } from '../../shell/kit/Button';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import './SpokenAnswer.css';

/** Reads an answer aloud, as long as its thread is open. */
export function SpokenAnswer({ text }: { text: string }) {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  const threadId = useStore(engine, (state) => state.selection?.threadId);
  const { state, play, resume, stop } = useSound();

  const speak = useEffectEvent(async () => {
    if (isChatSilent()) return;
    const rate = await readSpeechRate(engine.get().selectedBot, settingsStore);
    // Why there is no voice stands in the settings, beside the voice.
    await play(() => ttsSpeak656(engine.api, { text }), rate).catch(() => {});
  });
  const beQuiet = useEffectEvent(stop);
  useEffect(() => void speak(), []);
  // biome-ignore lint/correctness/useExhaustiveDependencies: another thread ends what is read
  useEffect(() => () => beQuiet(), [threadId]);

  if (state === 'idle') return null;
  const isPlaying = state === 'playing';
  return (
    <div className="spoken-answer">
      <Button size="sm" onClick={isPlaying ? stop : resume}>
        {isPlaying ? <Square aria-hidden="true" /> : <Volume2 aria-hidden="true" />}
        {isPlaying ? t('r20a.stop') : t('Включить звук')}
      </Button>
    </div>
  );
}

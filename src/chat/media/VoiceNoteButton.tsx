/*
 * Draws one button that loads and plays an attached audio file, and stops it while it is playing.
 * A start first waits for the speech rate of the selected bot and then passes the loader and the
 * rate to the sound hook. Failures go to the parent's callback.
 */
import { Pause, Play } from 'lucide-react';
import { useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import { getSpeechRate } from '../../models/voice/speechRate';
import { useSound } from '../../models/voice/useSound';
import { IconButton } from '../../shell/kit/IconButton';
import { Spinner } from '../../shell/kit/Spinner';
import { useWorkspace } from '../../shell/screens/useWorkspace';

interface VoiceNoteButtonProps {
  name: string;
  load: () => Promise<Blob>;
  onFailure: (error: unknown) => void;
}

/** Plays an audio file that is attached to a message. */
export function VoiceNoteButton({ name, load, onFailure }: VoiceNoteButtonProps) {
  const { t } = useI18n();
  const { engine, settingsStore } = useWorkspace();
  const { state, play, stop } = useSound();
  const [isLoading, setLoading] = useState(false);
  const playNote = async () => {
    setLoading(true);
    try {
      const rate = await getSpeechRate(engine.get().selectedBot, settingsStore);
      // `play` can also report failure by its result. Throwing here sends that case through the
      // same `catch` as a rejected load.
      if (!(await play(load, rate))) throw new Error('This sound cannot be played.');
    } catch (error) {
      onFailure(error);
    }
    setLoading(false);
  };
  // `aria-disabled` does not block clicks by itself, so the click handler checks `isLoading` as
  // well.
  const isPlaying = state === 'playing';
  return (
    <IconButton
      label={`${isPlaying ? t('r20a.stop') : t('Послушать')}: ${name}`}
      aria-disabled={isLoading}
      onClick={isPlaying ? stop : () => !isLoading && playNote()}
    >
      {isLoading ? <Spinner /> : isPlaying ? <Pause /> : <Play />}
    </IconButton>
  );
}

import { trackSpeech } from '../../engine/trackSpeech';
import type { LiveChannelEvent } from './captions';

/** The service sends these events only while the user or the bot speaks. */
const SPEECH_EVENTS =
  /^(input_audio_buffer\.speech_|output_audio_buffer\.|response\.|session\.(in|out)put_transcript\.)/;

/**
 * Reports when nobody has spoken in a call for `limitMs`. The engine checks this too, but it may
 * have lost its own connection to the call.
 */
export function watchSilence(limitMs: number, onSilence: () => void) {
  const speaking = new Set<string>();
  let timer: ReturnType<typeof setTimeout> | undefined;
  const restart = () => {
    clearTimeout(timer);
    timer = setTimeout(() => (speaking.size > 0 ? restart() : onSilence()), limitMs);
  };
  return {
    /** A service that sends no events does not show whether somebody speaks. */
    handleEvent({ type }: LiveChannelEvent): void {
      trackSpeech(speaking, type);
      if (timer === undefined || SPEECH_EVENTS.test(type)) restart();
    },
    stop: () => clearTimeout(timer),
  };
}

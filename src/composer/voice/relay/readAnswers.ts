/*
 * Speaks texts in the order they were added, and tells the caller through a callback when speech
 * starts and ends.
 */
import type { RequestCore } from '../../../engine/client/requestCore';
import { getConfig } from '../../../engine/endpoints/config';
import { speakableText } from '../turns/speakableText';
import { speakText } from '../turns/speakText';

/** Reads the bot's answers out, one after the other, where the voice agent only listens. */
export function readAnswers(api: RequestCore, onSpeaking: (isSpeaking: boolean) => void) {
  const ending = new AbortController();
  const { signal } = ending;
  // A failed config request becomes null, so reading goes on at rate 1.
  const settings = getConfig(api).catch(() => null);
  let last = Promise.resolve();

  async function read(text: string): Promise<void> {
    const config = await settings;
    if (signal.aborted) return;
    onSpeaking(true);
    const rate = config?.tts.playbackRate || 1;
    await speakText(speakableText(text), { api, config, rate, signal, onVoice() {} });
    onSpeaking(false);
  }

  return {
    add(text: string): void {
      // If read() throws, it skips its own final onSpeaking(false), so the catch reports the end
      // instead.
      last = last.then(() => read(text)).catch(() => onSpeaking(false));
    },
    stop: () => ending.abort(),
  };
}

/*
 * Chains the added texts on one promise, so that each is spoken only after the previous one has
 * settled, and shares a single config request among them.
 */
import type { RequestCore } from '../../../engine/client/requestCore';
import { getConfig } from '../../../engine/endpoints/config';
import { speakableText } from '../turnsCall/speakableText';
import { speakText } from '../turnsCall/speakText';

/** Reads the bot's answers aloud, one after another. Used if the voice agent only transcribes. */
export function createAnswerReader(api: RequestCore, onSpeaking: (isSpeaking: boolean) => void) {
  const controller = new AbortController();
  const { signal } = controller;
  const configRequest = getConfig(api).catch(() => null);
  let queue = Promise.resolve();

  async function read(text: string): Promise<void> {
    const config = await configRequest;
    // Texts still queued when stop() is called end here, without reporting speech.
    if (signal.aborted) return;
    onSpeaking(true);
    const rate = config?.tts.playbackRate || 1;
    await speakText(speakableText(text), { api, config, rate, signal, onVoice() {} });
    onSpeaking(false);
  }

  return {
    add(text: string): void {
      // The catch keeps the chain resolved, so one failed text does not block the next.
      queue = queue.then(() => read(text)).catch(() => onSpeaking(false));
    },
    stop: () => controller.abort(),
  };
}

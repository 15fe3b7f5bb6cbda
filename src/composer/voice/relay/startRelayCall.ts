/*
 * Starts a voice call by choosing an agent client for the transport's type and running it inside a
 * RelayCallSession. For a verbatim transport, texts that the session passes to its speak hook go
 * into a queue and are read aloud one at a time, and the session is told when reading starts and
 * stops. Closing the call stops this reader and then the session.
 */
import type { RequestCore } from '../../../engine/client/requestCore';
import { getConfig } from '../../../engine/endpoints/config';
import { liveRelay656 } from '../../../engine/endpoints/live';
import { createFishUnavailableError } from '../callErrors';
import type { StartRelayCall } from '../callTypes';
import { speakableText } from '../turnsCall/speakableText';
import { speakText } from '../turnsCall/speakText';
import { ElevenLabsClient } from './ElevenLabsClient';
import { GeminiLiveClient } from './GeminiLiveClient';
import { GeminiTranscriptionClient } from './GeminiTranscriptionClient';
import { RelayCallSession, type StartAgent } from './RelayCallSession';
import type { VoiceAgentOptions } from './voiceAgent';

/** Reads the bot's answers aloud, one after another. Used if the voice agent only transcribes. */
function createAnswerReader(api: RequestCore, onSpeaking: (isSpeaking: boolean) => void) {
  const controller = new AbortController();
  const { signal } = controller;
  // Requested once and shared by all answers. If it fails, the answers are still read, with a null
  // config and a rate of 1.
  const configRequest = getConfig(api).catch(() => null);
  let queue = Promise.resolve();

  async function read(text: string): Promise<void> {
    const config = await configRequest;
    // The call can end while the config is still loading. Without this check, the session would be
    // told that speech has started after the reader was stopped.
    if (signal.aborted) return;
    onSpeaking(true);
    // A rate of 0 also becomes 1, unlike with the ?? operator.
    const rate = config?.tts.playbackRate || 1;
    await speakText(speakableText(text), { api, config, rate, signal, onVoice() {} });
    onSpeaking(false);
  }

  return {
    add(text: string): void {
      // The catch keeps the chain usable: a failed answer resets the speaking state, and the next
      // one is still read. Without it, one rejection would skip every later answer.
      queue = queue.then(() => read(text)).catch(() => onSpeaking(false));
    },
    stop: () => controller.abort(),
  };
}

/**
 * Keyed by the transport's type. A type without an entry gives undefined, which startRelayCall
 * turns into an error before it creates anything.
 */
const agents: Record<string, StartAgent | undefined> = {
  gemini: (options: VoiceAgentOptions) =>
    (options.earsOnly
      ? new GeminiTranscriptionClient(options)
      : new GeminiLiveClient(options)
    ).start(),
  elevenlabs: (options) => new ElevenLabsClient(options).start(),
};

export const startRelayCall: StartRelayCall = async (api, transport, hooks) => {
  const startAgent = agents[transport.type];
  if (!startAgent) throw createFishUnavailableError();
  // The callback uses session before its declaration below. This works because it runs when an
  // answer is read, and answers arrive through the session itself.
  const answerReader = transport.verbatim
    ? createAnswerReader(api, (isSpeaking) => session.voiceSpeaking(isSpeaking))
    : null;
  const session = new RelayCallSession(
    transport,
    {
      ...hooks,
      speak: (text) => answerReader?.add(text),
      request: (fields) => liveRelay656(api, fields),
    },
    startAgent,
  );
  await session.start();
  return {
    setMuted: (isMuted) => session.setMuted(isMuted),
    close() {
      answerReader?.stop();
      session.close();
    },
  };
};

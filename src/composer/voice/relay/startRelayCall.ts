import { liveRelay656 } from '../../../engine/endpoints/live';
import { createFishUnavailableError } from '../callErrors';
import type { StartRelayCall } from '../callTypes';
import { createAnswerReader } from './createAnswerReader';
import { ElevenLabsClient } from './ElevenLabsClient';
import { GeminiLiveClient } from './GeminiLiveClient';
import { GeminiTranscriptionClient } from './GeminiTranscriptionClient';
import { RelayCallSession, type StartAgent } from './RelayCallSession';
import type { VoiceAgentOptions } from './voiceAgent';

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

import { liveRelay656 } from '../../../engine/endpoints/live';
import { fishUnavailable } from '../callFailures';
import type { StartRelayCall } from '../callTypes';
import type { VoiceAgentOptions } from './agent';
import { ElevenLabsClient } from './ElevenLabsClient';
import { GeminiEarsClient } from './GeminiEarsClient';
import { GeminiLiveClient } from './GeminiLiveClient';
import { RelayCallSession, type StartAgent } from './RelayCallSession';
import { readAnswers } from './readAnswers';

const agents: Record<string, StartAgent | undefined> = {
  gemini: (options: VoiceAgentOptions) =>
    (options.earsOnly ? new GeminiEarsClient(options) : new GeminiLiveClient(options)).start(),
  elevenlabs: (options) => new ElevenLabsClient(options).start(),
};

/** As much as the bar of a call shows. */
const lastOf = (text: string): string => text.slice(-240);

export const startRelayCall: StartRelayCall = async (api, transport, hooks) => {
  const startAgent = agents[transport.type];
  if (!startAgent) throw fishUnavailable();
  const answers = transport.verbatim
    ? readAnswers(api, (isSpeaking) => session.voiceSpeaking(isSpeaking))
    : null;
  const session = new RelayCallSession(
    transport,
    {
      ...hooks,
      heard: (text) => hooks.heard(lastOf(text)),
      said: (text) => hooks.said(lastOf(text)),
      speak: (text) => answers?.add(text),
      request: (fields) => liveRelay656(api, fields),
    },
    startAgent,
  );
  await session.start();
  return {
    setMuted: (isMuted) => session.setMuted(isMuted),
    close() {
      answers?.stop();
      session.close();
    },
  };
};

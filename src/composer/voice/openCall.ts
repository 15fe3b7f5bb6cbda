/*
 * Starts a voice call with the configured provider and returns its id together with the control of
 * its sound. Providers that cannot run here are refused before anything is opened. The others
 * either go through an engine session with a relay transport or connect over WebRTC, and both ways
 * give the caller the same result.
 */
import type { RequestCore } from '../../engine/client/requestCore';
import { endLiveCall, startRelaySession656 } from '../../engine/endpoints/live';
import { EngineError } from '../../engine/errors';
import type { EngineConfig } from '../../engine/records/providerTypes';
import type { Selection } from '../../shell/engineState/types';
import { canCaptureMic } from '../speech/micCapture';
import { createFishUnavailableError } from './callErrors';
import type { CallSound, RelayCallHooks } from './callTypes';
import { openWebRtcCall, type WebRtcHooks } from './webRtcCall';

export interface OpenedCall {
  callId: string;
  sound: CallSound;
}

/** With these providers the page connects to a voice agent that the engine controls. */
const usesRelay = (provider: string): boolean => provider === 'gemini' || provider === 'elevenlabs';

async function openRelayCall(
  api: RequestCore,
  { botId, threadId }: Selection,
  hooks: RelayCallHooks,
): Promise<OpenedCall> {
  const { startRelayCall } = await import('./relay/startRelayCall');
  // This check comes before the session starts, so a page without a microphone leaves no session
  // behind to end.
  if (!canCaptureMic()) throw new EngineError('No microphone', 0, 'live_webrtc_unavailable');
  const { callId, transport } = await startRelaySession656(api, botId, threadId);
  try {
    return { callId, sound: await startRelayCall(api, transport, hooks) };
  } catch (error) {
    // The session already runs in the engine when the audio fails to start. A failure to end it is
    // swallowed, so that the caller gets the original error.
    endLiveCall(api, callId).catch(() => {});
    throw error;
  }
}

/**
 * Connects the microphone to the configured voice service. A failed start releases everything it
 * has opened.
 */
export async function openCall(
  api: RequestCore,
  config: EngineConfig,
  target: Selection,
  hooks: WebRtcHooks & RelayCallHooks,
): Promise<OpenedCall> {
  const { provider } = config.live;
  if (provider === 'codex') {
    throw new EngineError('Desktop only', 403, 'live_codex_desktop_only');
  }
  if (provider === 'fish') throw createFishUnavailableError();
  return usesRelay(provider)
    ? openRelayCall(api, target, hooks)
    : openWebRtcCall(api, config, target, hooks);
}

import type { RequestCore } from '../../engine/client/requestCore';
import { endLiveCall, startLiveSession } from '../../engine/endpoints/live';
import { EngineError } from '../../engine/errors';
import type { EngineConfig } from '../../engine/records/providerTypes';
import type { Selection } from '../../shell/engineState/types';
import { canCaptureMic, getMicStream, stopStream } from '../speech/micCapture';
import type { CallSound } from './callTypes';
import type { LiveChannelEvent } from './captions';
import { openLiveEventsChannel } from './liveChannel';
import { sleepInSilence } from './sleepInSilence';

/** The other side can be found with what is known by then. */
const GATHERING_MS = 1800;

function waitForCandidates(peer: RTCPeerConnection): Promise<void> {
  return new Promise((resolve) => {
    const end = () => {
      clearTimeout(timer);
      peer.onicegatheringstatechange = null;
      resolve();
    };
    const timer = setTimeout(end, GATHERING_MS);
    const look = () => peer.iceGatheringState === 'complete' && end();
    peer.onicegatheringstatechange = look;
    look();
  });
}

export interface WebRtcHooks {
  onEvent: (event: LiveChannelEvent) => void;
  /** The bot can be heard. */
  onVoice: (voice: MediaStream) => void;
  /** The connection is gone and does not come back. */
  onLost: () => void;
}

/** The user's wish to pay for no silence. */
function sleepWhenWanted(config: EngineConfig, stream: MediaStream, sender?: RTCRtpSender) {
  const { standby, standbyIdleSeconds } = config.parity656.live;
  if (config.live.provider !== 'openai' || !standby || !sender) return undefined;
  try {
    return sleepInSilence(stream, sender, (standbyIdleSeconds ?? 15) * 1000);
  } catch {
    // The call then stays awake.
    return undefined;
  }
}

/** Sends the microphone straight to the voice service, whose answer the engine fetches. */
export async function openWebRtcCall(
  api: RequestCore,
  config: EngineConfig,
  { botId, threadId }: Selection,
  hooks: WebRtcHooks,
): Promise<{ callId: string; sound: CallSound }> {
  if (!canCaptureMic() || typeof RTCPeerConnection === 'undefined') {
    throw new EngineError('WebRTC unavailable', 0, 'live_webrtc_unavailable');
  }
  const { stream } = await getMicStream();
  let peer: RTCPeerConnection | undefined;
  let channel: RTCDataChannel | undefined;
  let endSleep: (() => void) | undefined;
  const close = () => {
    endSleep?.();
    endSleep = undefined;
    stopStream(stream);
    if (channel) channel.onclose = null;
    if (peer) peer.onconnectionstatechange = null;
    peer?.close();
  };
  let callId: string | null = null;
  try {
    peer = new RTCPeerConnection();
    const own = peer;
    const senders = stream.getTracks().map((track) => own.addTrack(track, stream));
    own.ontrack = ({ streams: [voice], track }) => hooks.onVoice(voice ?? new MediaStream([track]));
    own.onconnectionstatechange = () => {
      if (['failed', 'closed'].includes(own.connectionState)) hooks.onLost();
    };
    try {
      channel = openLiveEventsChannel(own, hooks.onEvent);
    } catch {
      // The call then runs without captions.
    }
    await own.setLocalDescription(await own.createOffer());
    await waitForCandidates(own);
    const offer = own.localDescription?.sdp ?? '';
    const session = await startLiveSession(api, botId, threadId, offer);
    callId = session.callId;
    await own.setRemoteDescription({ type: 'answer', sdp: session.sdp });
    const setMuted = (isMuted: boolean) => {
      for (const track of stream.getAudioTracks()) track.enabled = !isMuted;
    };
    endSleep = sleepWhenWanted(config, stream, senders[0]);
    return { callId, sound: { setMuted, close } };
  } catch (error) {
    close();
    if (callId) endLiveCall(api, callId).catch(() => {});
    throw error;
  }
}

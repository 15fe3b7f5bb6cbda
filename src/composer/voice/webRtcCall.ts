import type { RequestCore } from '../../engine/client/requestCore';
import { endLiveCall, startLiveSession, waitForCallEnd } from '../../engine/endpoints/live';
import { EngineError } from '../../engine/errors';
import type { EngineConfig } from '../../engine/records/providerTypes';
import { trackSpeech } from '../../engine/trackSpeech';
import type { Selection } from '../../shell/engineState/types';
import { canCaptureMic, getMicStream, stopStream } from '../speech/micCapture';
import { watchDisconnect } from '../speech/watchRecording';
import { micDisconnectedText } from './callErrors';
import type { CallSound, CallTarget } from './callTypes';
import type { LiveChannelEvent } from './captions';
import { openLiveEventsChannel } from './liveChannel';
import { pauseOnSilence } from './pauseOnSilence';

const RETRY_DELAY_MS = 2000;

/**
 * Reports when the engine has ended a call, for example because the user has hung up in another
 * window. While the engine restarts, the call continues. Returns a function that stops watching.
 */
function watchCallEnd(api: RequestCore, target: CallTarget, onEnd: () => void): () => void {
  const controller = new AbortController();
  const { signal } = controller;
  const call = { ...target, startedAt: Date.now() };
  let retryTimer: ReturnType<typeof setTimeout> | undefined;
  async function watch(): Promise<void> {
    try {
      while (!(await waitForCallEnd(api, call, signal))) signal.throwIfAborted();
      if (!signal.aborted) onEnd();
    } catch {
      if (!signal.aborted) retryTimer = setTimeout(watch, RETRY_DELAY_MS);
    }
  }
  void watch();
  return () => {
    clearTimeout(retryTimer);
    controller.abort();
  };
}

/** The service sends these events only while the user or the bot speaks. */
const SPEECH_EVENTS =
  /^(input_audio_buffer\.speech_|output_audio_buffer\.|response\.|session\.(in|out)put_transcript\.)/;

/**
 * Reports when nobody has spoken in a call for `limitMs`. The engine checks this too, but it may
 * have lost its own connection to the call.
 */
function watchSilence(limitMs: number, onSilence: () => void) {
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

/**
 * The search for network addresses (ICE candidates) stops after this time. The addresses that
 * were found by then are enough for a connection.
 */
const GATHERING_TIMEOUT_MS = 1800;

function waitForCandidates(peer: RTCPeerConnection): Promise<void> {
  return new Promise((resolve) => {
    const finish = () => {
      clearTimeout(timer);
      peer.onicegatheringstatechange = null;
      resolve();
    };
    const timer = setTimeout(finish, GATHERING_TIMEOUT_MS);
    const checkState = () => peer.iceGatheringState === 'complete' && finish();
    peer.onicegatheringstatechange = checkState;
    checkState();
  });
}

export interface WebRtcHooks {
  onEvent: (event: LiveChannelEvent) => void;
  /** Called with the stream of the bot's voice. */
  onVoice: (voice: MediaStream) => void;
  /** The connection is lost permanently, or the call has ended without the page. */
  onLost: () => void;
  onNotice: (text: string) => void;
}

/** Starts the standby mode if the user has enabled it. It saves money by not sending silence. */
function startStandby(config: EngineConfig, stream: MediaStream, sender?: RTCRtpSender) {
  const { standby, standbyIdleSeconds } = config.parity656.live;
  if (config.live.provider !== 'openai' || !standby || !sender) return undefined;
  try {
    return pauseOnSilence(stream, sender, (standbyIdleSeconds ?? 15) * 1000);
  } catch {
    // If standby cannot be started, the call continues without it.
    return undefined;
  }
}

/**
 * Connects the microphone directly to the voice service. The engine exchanges the connection
 * data.
 */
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
  const silence = watchSilence(config.live.idleMinutes * 60_000, hooks.onLost);
  const cleanups = [
    silence.stop,
    watchDisconnect(stream, () => hooks.onNotice(micDisconnectedText())),
  ];
  const close = () => {
    for (const cleanUp of cleanups.splice(0)) cleanUp();
    stopStream(stream);
    if (channel) channel.onclose = null;
    if (peer) peer.onconnectionstatechange = null;
    peer?.close();
  };
  let callId: string | null = null;
  try {
    peer = new RTCPeerConnection();
    const connection = peer;
    const senders = stream.getTracks().map((track) => connection.addTrack(track, stream));
    connection.ontrack = ({ streams: [voice], track }) =>
      hooks.onVoice(voice ?? new MediaStream([track]));
    connection.onconnectionstatechange = () => {
      if (['failed', 'closed'].includes(connection.connectionState)) hooks.onLost();
    };
    try {
      channel = openLiveEventsChannel(connection, (event) => {
        silence.handleEvent(event);
        hooks.onEvent(event);
      });
    } catch {
      // If the data channel fails, the call continues without captions.
    }
    await connection.setLocalDescription(await connection.createOffer());
    await waitForCandidates(connection);
    const offer = connection.localDescription?.sdp ?? '';
    const session = await startLiveSession(api, botId, threadId, offer);
    callId = session.callId;
    await connection.setRemoteDescription({ type: 'answer', sdp: session.sdp });
    const setMuted = (isMuted: boolean) => {
      for (const track of stream.getAudioTracks()) track.enabled = !isMuted;
    };
    const stopStandby = startStandby(config, stream, senders[0]);
    if (stopStandby) cleanups.push(stopStandby);
    cleanups.push(watchCallEnd(api, { callId, botId, threadId }, hooks.onLost));
    return { callId, sound: { setMuted, close } };
  } catch (error) {
    close();
    if (callId) endLiveCall(api, callId).catch(() => {});
    throw error;
  }
}

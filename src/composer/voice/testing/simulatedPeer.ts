/*
 * Replaces the browser's microphone and WebRTC in tests. After stubWebRtc has run, code that opens
 * a connection creates a SimulatedPeer, which the test reaches through its static field and drives
 * by passing in events and connection states. The stubs must be in place before that code runs.
 */
import { vi } from 'vitest';

/** Simulates the peer connection of a call. */
export class SimulatedPeer extends EventTarget {
  static last: SimulatedPeer;
  connectionState = 'new';
  /**
   * Already complete, so code that waits for the candidates can go on at once.
   */
  iceGatheringState = 'complete';
  localDescription: { sdp: string } | null = null;
  rejectsAnswer = false;
  isClosed = false;
  channel: Record<string, (event?: object) => void> = {};
  ontrack: ((event: object) => void) | null = null;
  onconnectionstatechange: (() => void) | null = null;
  readonly sender = { track: null as object | null, replaceTrack: vi.fn(async () => {}) };

  constructor() {
    super();
    SimulatedPeer.last = this;
  }
  addTrack(track: object) {
    this.sender.track = track;
    return this.sender;
  }
  /**
   * Returns the same object each time; the handlers that the caller sets on it are the ones that
   * receive calls.
   */
  createDataChannel() {
    return this.channel;
  }
  async createOffer() {
    return { sdp: 'offer' };
  }
  async setLocalDescription(description: { sdp: string }) {
    this.localDescription = description;
  }
  async setRemoteDescription(_answer: object) {
    if (this.rejectsAnswer) throw new Error('refused');
  }
  close() {
    this.isClosed = true;
  }
  receive(event: object) {
    this.channel.onmessage?.({ data: JSON.stringify(event) });
  }
  setConnectionState(state: string) {
    this.connectionState = state;
    this.onconnectionstatechange?.();
  }
}

/**
 * Stubs the microphone and WebRTC. The state of the track shows whether the microphone still
 * records.
 */
export function stubWebRtc() {
  const track = Object.assign(new EventTarget(), {
    enabled: true,
    readyState: 'live',
    // Changes only the state and dispatches no event, just as a real track fires no ended event
    // when stop is called on it.
    stop: () => (track.readyState = 'ended'),
  });
  const stream = { getTracks: () => [track], getAudioTracks: () => [track] };
  const getUserMedia = vi.fn(async () => stream);
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } });
  vi.stubGlobal('RTCPeerConnection', SimulatedPeer);
  return { track, getUserMedia };
}

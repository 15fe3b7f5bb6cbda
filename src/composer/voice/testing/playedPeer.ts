import { vi } from 'vitest';

/** The browser's side of a call, as far as the page can tell it from a real one. */
export class PlayedPeer extends EventTarget {
  static last: PlayedPeer;
  connectionState = 'new';
  iceGatheringState = 'complete';
  localDescription: { sdp: string } | null = null;
  refuses = false;
  isClosed = false;
  channel: Record<string, (event?: object) => void> = {};
  ontrack: ((event: object) => void) | null = null;
  onconnectionstatechange: (() => void) | null = null;
  readonly sender = { track: null as object | null, replaceTrack: vi.fn(async () => {}) };

  constructor() {
    super();
    PlayedPeer.last = this;
  }
  addTrack(track: object) {
    this.sender.track = track;
    return this.sender;
  }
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
    if (this.refuses) throw new Error('refused');
  }
  close() {
    this.isClosed = true;
  }
  tell(event: object) {
    this.channel.onmessage?.({ data: JSON.stringify(event) });
  }
  become(state: string) {
    this.connectionState = state;
    this.onconnectionstatechange?.();
  }
}

/** Gives the page a microphone and a line; the track tells whether it still records. */
export function playBrowser() {
  const track = { enabled: true, readyState: 'live', stop: () => (track.readyState = 'ended') };
  const stream = { getTracks: () => [track], getAudioTracks: () => [track] };
  const getUserMedia = vi.fn(async () => stream);
  vi.stubGlobal('navigator', { mediaDevices: { getUserMedia } });
  vi.stubGlobal('RTCPeerConnection', PlayedPeer);
  return { track, getUserMedia };
}

import { isAutoplayBlocked } from '../../models/voice/exclusiveAudio';

export type PlaybackState = 'playing' | 'blocked' | 'failed';

/** Plays the voice of a call in the audio element of one of the mounted call controls. */
export function createVoicePlayer(onState: (state: PlaybackState) => void) {
  const elements: HTMLAudioElement[] = [];
  let voice: MediaStream | null = null;

  async function play(): Promise<void> {
    const [element] = elements;
    const stream = voice;
    if (!element || !stream) return;
    if (element.srcObject !== stream) element.srcObject = stream;
    const isCurrent = () => voice === stream && element === elements[0];
    try {
      await element.play();
      if (isCurrent()) onState('playing');
    } catch (error) {
      if (isCurrent()) onState(isAutoplayBlocked(error) ? 'blocked' : 'failed');
    }
  }

  return {
    play,
    /** Sets the stream with the voice to play. Null stops the playback. */
    setVoice(next: MediaStream | null): void {
      voice = next;
      if (next) void play();
      else for (const element of elements) element.srcObject = null;
    },
    /** The first attached element plays. When it is removed, the next one continues. */
    attach(element: HTMLAudioElement): () => void {
      elements.push(element);
      void play();
      return () => {
        element.srcObject = null;
        elements.splice(elements.indexOf(element), 1);
        void play();
      };
    },
    isAttached: () => elements.length > 0,
  };
}

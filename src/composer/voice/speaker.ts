import { isGestureMissing } from '../../models/voice/audioSlot';

export type VoiceState = 'playing' | 'blocked' | 'failed';

/** Plays the voice of a call in one of the controls that stand in the page. */
export function createSpeaker(onState: (state: VoiceState) => void) {
  const elements: HTMLAudioElement[] = [];
  let voice: MediaStream | null = null;

  async function play(): Promise<void> {
    const [element] = elements;
    const own = voice;
    if (!element || !own) return;
    if (element.srcObject !== own) element.srcObject = own;
    const isCurrent = () => voice === own && element === elements[0];
    try {
      await element.play();
      if (isCurrent()) onState('playing');
    } catch (error) {
      if (isCurrent()) onState(isGestureMissing(error) ? 'blocked' : 'failed');
    }
  }

  return {
    play,
    /** Null falls silent. */
    setVoice(next: MediaStream | null): void {
      voice = next;
      if (next) void play();
      else for (const element of elements) element.srcObject = null;
    },
    /** The first control plays; when it leaves the page, the next one takes over. */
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

import { useEffect, useRef, useState } from 'react';
import { playExclusive } from './audioSlot';

interface Sound {
  audio: HTMLAudioElement;
  address: string;
}

function release(sound: Sound | null): void {
  sound?.audio.pause();
  if (sound) URL.revokeObjectURL(sound.address);
}

/** Plays what a component loads. It ends with the component, or when something else is played. */
export function useSound() {
  const [state, setState] = useState<'idle' | 'playing' | 'blocked'>('idle');
  const sound = useRef<Sound | null>(null);
  const turn = useRef(0);

  const stop = () => {
    turn.current += 1;
    release(sound.current);
    sound.current = null;
    setState('idle');
  };
  useEffect(
    () => () => {
      turn.current += 1;
      release(sound.current);
    },
    [],
  );

  /** Resolves to whether it can be heard, now or after a touch. */
  async function play(load: () => Promise<Blob>, rate = 1): Promise<boolean> {
    stop();
    const own = turn.current;
    const address = URL.createObjectURL(await load());
    const audio = new Audio(address);
    // The component is gone, or plays something else by now.
    if (own !== turn.current) {
      URL.revokeObjectURL(address);
      return true;
    }
    sound.current = { audio, address };
    audio.playbackRate = rate;
    audio.addEventListener('pause', () => own === turn.current && setState('idle'));
    const result = await playExclusive(audio);
    if (own === turn.current) setState(result === 'failed' ? 'idle' : result);
    return result !== 'failed';
  }
  /** Begins what the browser has held back, from within a touch. */
  const resume = async () => {
    const result = sound.current && (await playExclusive(sound.current.audio));
    if (result) setState(result === 'failed' ? 'idle' : result);
  };
  return { state, play, resume, stop };
}

import { useEffect, useRef, useState } from 'react';
import { playExclusive } from './exclusiveAudio';

interface Sound {
  audio: HTMLAudioElement;
  address: string;
}

function releaseSound(sound: Sound | null): void {
  sound?.audio.pause();
  if (sound) URL.revokeObjectURL(sound.address);
}

/**
 * Plays audio that a component loads. It stops when the component unmounts or other audio starts.
 */
export function useSound() {
  const [state, setState] = useState<'idle' | 'playing' | 'blocked'>('idle');
  const sound = useRef<Sound | null>(null);
  const playId = useRef(0);

  const stop = () => {
    playId.current += 1;
    releaseSound(sound.current);
    sound.current = null;
    setState('idle');
  };
  useEffect(
    () => () => {
      playId.current += 1;
      releaseSound(sound.current);
    },
    [],
  );

  /** Resolves to true if the audio plays, or will play after a click. */
  async function play(load: () => Promise<Blob>, rate = 1): Promise<boolean> {
    stop();
    const ownId = playId.current;
    const address = URL.createObjectURL(await load());
    const audio = new Audio(address);
    // The component has unmounted or started other audio while this one was loading.
    if (ownId !== playId.current) {
      URL.revokeObjectURL(address);
      return true;
    }
    sound.current = { audio, address };
    audio.playbackRate = rate;
    audio.addEventListener('pause', () => ownId === playId.current && setState('idle'));
    const result = await playExclusive(audio);
    if (ownId === playId.current) setState(result === 'failed' ? 'idle' : result);
    return result !== 'failed';
  }
  /** Starts audio that the browser has blocked. Call it from a click handler. */
  const resume = async () => {
    const result = sound.current && (await playExclusive(sound.current.audio));
    if (result) setState(result === 'failed' ? 'idle' : result);
  };
  return { state, play, resume, stop };
}

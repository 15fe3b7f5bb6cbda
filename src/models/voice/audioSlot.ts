/** What is heard at this moment: one thing at a time in the whole page. */
let current: HTMLAudioElement | null = null;

export function stopPlayback(): void {
  const audio = current;
  current = null;
  try {
    audio?.pause();
    if (audio) audio.currentTime = 0;
  } catch {
    // It plays no more in any case.
  }
}

/** Browsers play no sound before the user has touched the page. */
export const isGestureMissing = (error: unknown): boolean =>
  error instanceof Object && 'name' in error && error.name === 'NotAllowedError';

export async function playExclusive(
  audio: HTMLAudioElement,
): Promise<'playing' | 'blocked' | 'failed'> {
  if (current !== audio) stopPlayback();
  current = audio;
  try {
    await audio.play();
    return 'playing';
  } catch (error) {
    return isGestureMissing(error) ? 'blocked' : 'failed';
  }
}

/** The audio that is playing. The page plays only one at a time. */
let current: HTMLAudioElement | null = null;

export function stopPlayback(): void {
  const audio = current;
  current = null;
  try {
    audio?.pause();
    if (audio) audio.currentTime = 0;
  } catch {
    // The error only means that the audio could not be rewound. It has stopped in any case.
  }
}

/**
 * Whether the browser has blocked the audio because the user has not interacted with the page
 * yet.
 */
export const isAutoplayBlocked = (error: unknown): boolean =>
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
    return isAutoplayBlocked(error) ? 'blocked' : 'failed';
  }
}

import { loadAllTexts } from '../../i18n/loadTexts';
import { loadWithRetry } from './loadWithRetry';

let firstScreenShown: Promise<void> = Promise.resolve();
let resolveFirstScreen = () => {};

/**
 * Call this before the first screen loads. Everything that waits for `firstScreenShown` then
 * starts later, so that the first screen has the whole connection.
 */
export function beginFirstScreen(): void {
  firstScreenShown = new Promise((resolve) => {
    resolveFirstScreen = resolve;
  });
}

/**
 * Call this when the first screen is shown. It first loads the large scripts that are needed
 * next. The build marks them with `rel="next"`.
 */
export function endFirstScreen(): void {
  for (const link of document.querySelectorAll<HTMLLinkElement>('link[rel~=next]')) {
    link.rel = 'modulepreload';
  }
  resolveFirstScreen();
}

export const waitForFirstScreen = () => firstScreenShown;

/**
 * Runs `start` after the first screen is shown. The returned function stops what was started, or
 * prevents the start.
 */
export function startAfterFirstScreen(start: () => Promise<() => void> | (() => void)): () => void {
  let isStopped = false;
  let stopStarted: (() => void) | undefined;
  void firstScreenShown
    .then(() => (isStopped ? undefined : start()))
    .then((started) => {
      if (isStopped) started?.();
      else stopStarted = started;
    });
  return () => {
    isStopped = true;
    stopStarted?.();
  };
}

export async function loadWithTexts<Part>(load: () => Promise<Part>): Promise<Part> {
  const [part] = await Promise.all([loadWithRetry(load), loadAllTexts().catch(() => {})]);
  return part;
}

/** Loads a module that the first screen does not need, together with its texts. */
export async function loadAfterFirstScreen<Part>(load: () => Promise<Part>): Promise<Part> {
  await firstScreenShown;
  return loadWithTexts(load);
}

import { loadAllTexts } from '../../i18n/loadTexts';
import { loadPatiently } from './loadPatiently';

let drawn: Promise<void> = Promise.resolve();
let tell = () => {};

/** From now on, all that the first screen does not need leaves it the line to the engine. */
export function beginFirstScreen(): void {
  drawn = new Promise((resolve) => {
    tell = resolve;
  });
}

/** The build names the large scripts that follow, so that they are the first to come. */
export function endFirstScreen(): void {
  for (const link of document.querySelectorAll<HTMLLinkElement>('link[rel~=next]')) {
    link.rel = 'modulepreload';
  }
  tell();
}

export const whenFirstScreenStands = () => drawn;

/** Begins what can wait. The result ends it, or keeps it from beginning. */
export function startAfterFirstScreen(start: () => Promise<() => void> | (() => void)): () => void {
  let isOver = false;
  let end: (() => void) | undefined;
  void drawn
    .then(() => (isOver ? undefined : start()))
    .then((started) => {
      if (isOver) started?.();
      else end = started;
    });
  return () => {
    isOver = true;
    end?.();
  };
}

export async function loadWithTexts<Part>(load: () => Promise<Part>): Promise<Part> {
  const [part] = await Promise.all([loadPatiently(load), loadAllTexts().catch(() => {})]);
  return part;
}

/** Loads a part that the first screen does not need, together with its texts. */
export async function loadLater<Part>(load: () => Promise<Part>): Promise<Part> {
  await drawn;
  return loadWithTexts(load);
}

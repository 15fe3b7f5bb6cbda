/** What lies under a point of the page: nothing, something to read, or something to press. */
export type Ground = 'free' | 'read' | 'pressed';

const step = 4;
const edge = 8;

/**
 * How far down a notice stands: as low as it covers nothing at all, or else as high as it covers
 * nothing that can be pressed, where titles are. Each entry of `ground` stands for four pixels.
 */
export function findQuietTop(ground: readonly Ground[], height: number): number | null {
  const findStretches = (isFine: (one: Ground) => boolean) => {
    const stretches: { from: number; to: number; spare: number }[] = [];
    for (let start = 0; start < ground.length; start += 1) {
      let end = start;
      while (end < ground.length && isFine(ground[end] as Ground)) end += 1;
      const spare = (end - start) * step - height;
      if (spare >= 0) stretches.push({ from: start * step, to: end * step, spare });
      start = end;
    }
    return stretches;
  };
  const free = findStretches((one) => one === 'free').at(-1);
  if (free) return free.to - height - Math.min(edge, free.spare / 2);
  const [readable] = findStretches((one) => one !== 'pressed');
  return readable ? readable.from + Math.min(edge, readable.spare / 2) : null;
}

const pressable =
  'a, button, input, textarea, select, label, summary, iframe, [role="button"], [contenteditable], .composer';
const pictures = 'img, svg, canvas, video';
/** It always stands there, and nobody reads it again. */
const known = '.composer-note';

function groundAt(x: number, y: number, notice: HTMLElement): Ground {
  const element = document.elementsFromPoint(x, y).find((one) => !notice.contains(one));
  if (!element || element.closest(known)) return 'free';
  if (element.closest(pressable)) return 'pressed';
  const hasWords = [...element.childNodes].some(
    (node) => node.nodeType === Node.TEXT_NODE && node.textContent?.trim(),
  );
  return hasWords || element.closest(pictures) ? 'read' : 'free';
}

/** What the notice would cover at each height between two others. */
function readGround(notice: HTMLElement, top: number, bottom: number): Ground[] {
  const { left, width } = notice.getBoundingClientRect();
  const columns = [0, 0.2, 0.4, 0.6, 0.8, 1].map((part) => left + 1 + part * (width - 2));
  const ground: Ground[] = [];
  for (let y = top + step / 2; y < bottom; y += step) {
    const found = new Set(columns.map((x) => groundAt(x, y, notice)));
    ground.push(found.has('pressed') ? 'pressed' : found.has('read') ? 'read' : 'free');
  }
  return ground;
}

const isNarrow = () => window.matchMedia?.('(max-width: 760px)').matches === true;
const canLook = () => 'elementsFromPoint' in document;

/** Where a notice covers nothing on a phone, also above its keyboard; null elsewhere. */
export function findQuietPlace(notice: HTMLElement): number | null {
  if (!isNarrow() || !canLook()) return null;
  const view = window.visualViewport;
  const top = view?.offsetTop ?? 0;
  const height = view?.height ?? window.innerHeight;
  // The stylesheet tells with it what the phone itself draws at its lower edge.
  const below = Number.parseFloat(getComputedStyle(notice).scrollMarginBottom) || 0;
  const ground = readGround(notice, top, top + height - below);
  const quiet = findQuietTop(ground, notice.offsetHeight);
  return quiet === null ? null : Math.round(top + quiet);
}

/** Calls `place` whenever something has come under the notice: another screen, or the phone's keyboard. */
export function watchGround(notice: HTMLElement, place: () => void): () => void {
  if (!isNarrow() || !canLook()) return () => {};
  const timer = setInterval(() => {
    const { top, bottom } = notice.getBoundingClientRect();
    if (readGround(notice, top, bottom).some((one) => one !== 'free')) place();
  }, 250);
  window.visualViewport?.addEventListener('resize', place);
  return () => {
    clearInterval(timer);
    window.visualViewport?.removeEventListener('resize', place);
  };
}

/** What a notice would cover at a point of the page: nothing, text or images, or a control. */
export type CoveredContent = 'free' | 'read' | 'pressed';

const step = 4;
const edge = 8;

/**
 * Returns the distance of the notice from the top. It is as low as possible without covering
 * anything, or else as high as possible without covering a control. Each entry of `content`
 * stands for 4 pixels.
 */
export function findNoticeTop(content: readonly CoveredContent[], height: number): number | null {
  const findStretches = (isAllowed: (one: CoveredContent) => boolean) => {
    const stretches: { from: number; to: number; spare: number }[] = [];
    for (let start = 0; start < content.length; start += 1) {
      let end = start;
      while (end < content.length && isAllowed(content[end] as CoveredContent)) end += 1;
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

const controls =
  'a, button, input, textarea, select, label, summary, iframe, [role="button"], [contenteditable], .composer';
const images = 'img, svg, canvas, video';
/** The note below the composer never changes, so a notice may cover it. */
const ignoredContent = '.composer-note';

function getContentAt(x: number, y: number, notice: HTMLElement): CoveredContent {
  const element = document.elementsFromPoint(x, y).find((one) => !notice.contains(one));
  if (!element || element.closest(ignoredContent)) return 'free';
  if (element.closest(controls)) return 'pressed';
  const hasText = [...element.childNodes].some(
    (node) => node.nodeType === Node.TEXT_NODE && node.textContent?.trim(),
  );
  return hasText || element.closest(images) ? 'read' : 'free';
}

/** Returns what the notice would cover at each height between `top` and `bottom`. */
function scanContent(notice: HTMLElement, top: number, bottom: number): CoveredContent[] {
  const { left, width } = notice.getBoundingClientRect();
  const columns = [0, 0.2, 0.4, 0.6, 0.8, 1].map((part) => left + 1 + part * (width - 2));
  const content: CoveredContent[] = [];
  for (let y = top + step / 2; y < bottom; y += step) {
    const found = new Set(columns.map((x) => getContentAt(x, y, notice)));
    content.push(found.has('pressed') ? 'pressed' : found.has('read') ? 'read' : 'free');
  }
  return content;
}

const isNarrow = () => window.matchMedia?.('(max-width: 760px)').matches === true;
const canInspectPoints = () => 'elementsFromPoint' in document;

/**
 * Returns the position at which a notice covers as little as possible on a phone, above the
 * on-screen keyboard if that is open. Returns null on wide screens.
 */
export function findNoticePosition(notice: HTMLElement): number | null {
  if (!isNarrow() || !canInspectPoints()) return null;
  const view = window.visualViewport;
  const top = view?.offsetTop ?? 0;
  const height = view?.height ?? window.innerHeight;
  // The stylesheet stores the height of the phone's own controls at the lower edge in this
  // property.
  const below = Number.parseFloat(getComputedStyle(notice).scrollMarginBottom) || 0;
  const content = scanContent(notice, top, top + height - below);
  const noticeTop = findNoticeTop(content, notice.offsetHeight);
  return noticeTop === null ? null : Math.round(top + noticeTop);
}

/**
 * Calls `place` when the content behind the notice changes, for example because another screen or
 * the on-screen keyboard opens.
 */
export function watchCoveredContent(notice: HTMLElement, place: () => void): () => void {
  if (!isNarrow() || !canInspectPoints()) return () => {};
  const timer = setInterval(() => {
    const { top, bottom } = notice.getBoundingClientRect();
    if (scanContent(notice, top, bottom).some((one) => one !== 'free')) place();
  }, 250);
  window.visualViewport?.addEventListener('resize', place);
  return () => {
    clearInterval(timer);
    window.visualViewport?.removeEventListener('resize', place);
  };
}

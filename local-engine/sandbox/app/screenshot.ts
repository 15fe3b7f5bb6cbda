/** The client rejects longer data URLs. */
const MAX_URL_LENGTH = 15_000_000;

interface Snapdom {
  toCanvas(element: Element, options: object): Promise<HTMLCanvasElement>;
}

const libraryUrl = new URL('lib/snapdom.js', (document.currentScript as HTMLScriptElement).src)
  .href;

async function loadSnapdom(): Promise<Snapdom> {
  const page = window as { snapdom?: Snapdom };
  if (!page.snapdom) {
    const script = document.createElement('script');
    script.src = libraryUrl;
    await new Promise((resolve) => {
      script.onload = script.onerror = resolve;
      document.head.append(script);
    });
  }
  if (!page.snapdom) throw new Error('The picture library did not load.');
  return page.snapdom;
}

/**
 * Returns the background colour of the page. If the app sets none, it is the browser's default
 * for the theme.
 */
function findBackground(): string {
  const transparent = 'rgba(0, 0, 0, 0)';
  for (const element of [document.documentElement, document.body]) {
    const { backgroundColor } = getComputedStyle(element);
    if (backgroundColor !== transparent) return backgroundColor;
  }
  const probe = document.createElement('i');
  probe.style.color = 'Canvas';
  document.body.append(probe);
  const { color } = getComputedStyle(probe);
  probe.remove();
  return color;
}

/**
 * Returns which share of the page's height has content. A page is always at least as tall as its
 * frame.
 */
function measureFilledShare(): number {
  const { scrollHeight, offsetHeight } = document.documentElement;
  if (scrollHeight > innerHeight) return 1;
  let end = offsetHeight;
  for (const element of document.body.querySelectorAll('*')) {
    end = Math.max(end, element.getBoundingClientRect().bottom);
  }
  return Math.min(1, end / scrollHeight);
}

function cropToTop(picture: HTMLCanvasElement, share: number): HTMLCanvasElement {
  const top = document.createElement('canvas');
  top.width = picture.width;
  top.height = Math.ceil(picture.height * share);
  top.getContext('2d')?.drawImage(picture, 0, 0);
  return top;
}

/** Returns the whole app as a PNG. If that is too large, the resolution is reduced. */
export async function takeScreenshot(): Promise<string> {
  const snapdom = await loadSnapdom();
  const options = { dpr: 1, backgroundColor: findBackground(), reconcile: true };
  for (const scale of [2, 1, 0.5]) {
    const canvas = await snapdom.toCanvas(document.documentElement, { ...options, scale });
    const picture = cropToTop(canvas, measureFilledShare()).toDataURL('image/png');
    // A canvas beyond the browser's size limit gives an empty picture.
    if (picture.startsWith('data:image/png') && picture.length <= MAX_URL_LENGTH) return picture;
  }
  throw new Error('The picture is too large.');
}

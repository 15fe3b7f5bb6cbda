/** In characters of the data URL. */
const LARGEST = 15_000_000;

interface Snapdom {
  toCanvas(element: Element, options: object): Promise<HTMLCanvasElement>;
}

const library = new URL('lib/snapdom.js', (document.currentScript as HTMLScriptElement).src).href;

async function loadSnapdom(): Promise<Snapdom> {
  const page = window as { snapdom?: Snapdom };
  if (!page.snapdom) {
    const script = document.createElement('script');
    script.src = library;
    await new Promise((resolve) => {
      script.onload = script.onerror = resolve;
      document.head.append(script);
    });
  }
  if (!page.snapdom) throw new Error('The picture library did not load.');
  return page.snapdom;
}

/** The colour that the browser shows behind the whole page. */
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

/** How much of the page's height the app fills: a page is never lower than its frame. */
function findFilledShare(): number {
  const { scrollHeight, offsetHeight } = document.documentElement;
  if (scrollHeight > innerHeight) return 1;
  let end = offsetHeight;
  for (const element of document.body.querySelectorAll('*')) {
    end = Math.max(end, element.getBoundingClientRect().bottom);
  }
  return Math.min(1, end / scrollHeight);
}

function keepTop(picture: HTMLCanvasElement, share: number): HTMLCanvasElement {
  const top = document.createElement('canvas');
  top.width = picture.width;
  top.height = Math.ceil(picture.height * share);
  top.getContext('2d')?.drawImage(picture, 0, 0);
  return top;
}

/** The whole app as a PNG, less sharp when it would be too large to hand over. */
export async function takePicture(): Promise<string> {
  const snapdom = await loadSnapdom();
  const options = { dpr: 1, backgroundColor: findBackground(), reconcile: true };
  for (const scale of [2, 1, 0.5]) {
    const canvas = await snapdom.toCanvas(document.documentElement, { ...options, scale });
    const picture = keepTop(canvas, findFilledShare()).toDataURL('image/png');
    // A drawing surface beyond the browser's limits gives an empty picture.
    if (picture.startsWith('data:image/png') && picture.length <= LARGEST) return picture;
  }
  throw new Error('The picture is too large.');
}

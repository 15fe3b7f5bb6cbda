import type { FirstPress } from '../../src/engine/sandbox/firstPress';
import type { Message } from './message';

/**
 * Finds what the user pressed in a page that stood still. The same page, of which only our own script
 * runs, tells what lies at that place: once its scripts have run, something else may lie there.
 */
export function findPressed({ x, y, html }: FirstPress, origin: string): Promise<Message> {
  const script = `${origin}/v1/canvas.js`;
  const frame = document.createElement('iframe');
  frame.setAttribute('sandbox', 'allow-scripts');
  frame.style.cssText = 'width: 100%; height: 100%; border: 0';
  // The page around the app has one frame, for everybody who looks for it.
  const place = document.createElement('div');
  place.style.cssText = 'position: absolute; inset: 0; opacity: 0; pointer-events: none';
  place.attachShadow({ mode: 'closed' }).append(frame);
  frame.srcdoc = [
    `<meta http-equiv="Content-Security-Policy" content="script-src ${script}">`,
    `<script src="${script}" data-pressed="${Number(x)} ${Number(y)}"></script>`,
    html,
  ].join('');
  return new Promise((resolve) => {
    const hear = ({ source, data }: MessageEvent) => {
      if (source !== frame.contentWindow) return;
      window.removeEventListener('message', hear);
      place.remove();
      resolve(data);
    };
    window.addEventListener('message', hear);
    document.body.append(place);
  });
}

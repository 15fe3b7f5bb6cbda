import RFB from '@novnc/novnc';
import type { Size } from '../../shell/kit/zoomView';

export type VncClient = RFB;

/** Watches until `viewOnly` is taken off. The desktop stays open to others. */
export function openVnc(target: HTMLElement, socket: WebSocket): VncClient {
  const client = new RFB(target, socket, { shared: true });
  client.viewOnly = true;
  client.scaleViewport = true;
  client.clipViewport = false;
  client.background = 'transparent';
  return client;
}

/** It complains when the other side has ended the connection already. */
export function closeVnc(client: VncClient): void {
  if (client._rfbConnectionState !== 'disconnected') client.disconnect();
}

/** What it has put into the page: the screen and the canvas in it. */
export const partsOf = ({ _screen, _canvas }: VncClient): HTMLElement[] =>
  [_screen, _canvas].filter((part) => part !== undefined);

interface Picture {
  /** Scrolls over the canvas where that is larger. */
  screen: HTMLElement;
  canvas: HTMLCanvasElement;
  display: { scale: number };
  /** Of the desktop itself, in its own pixels. */
  size: Size;
}

/** Null until the desktop has told its size. */
export function pictureOf(client: VncClient): Picture | null {
  const { _screen: screen, _canvas: canvas, _display: display } = client;
  const size = { width: client._fbWidth ?? 0, height: client._fbHeight ?? 0 };
  const isKnown = screen && canvas && display && size.width > 0 && size.height > 0;
  return isKnown ? { screen, canvas, display, size } : null;
}

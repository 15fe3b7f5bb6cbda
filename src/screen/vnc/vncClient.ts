import RFB from '@novnc/novnc';
import type { Size } from '../../shell/kit/zoomView';
import { isExitShortcut } from './vncKeyboard';

export type VncClient = RFB;

/** Lets the user leave the desktop with the keyboard. noVNC would send every key to it. */
function listenForExit({ _screen: screen, _canvas: canvas, _keyboard: keyboard }: VncClient): void {
  screen?.addEventListener(
    'keydown',
    (event) => {
      if (!isExitShortcut(event)) return;
      event.preventDefault();
      event.stopPropagation();
      canvas?.blur();
    },
    { capture: true },
  );
  // The desktop would otherwise never learn that these keys were released.
  canvas?.addEventListener('blur', () => keyboard?._allKeysUp());
}

/** Opens a view-only client. The desktop stays available to other clients. */
export function openVnc(target: HTMLElement, socket: WebSocket): VncClient {
  const client = new RFB(target, socket, { shared: true });
  client.viewOnly = true;
  client.scaleViewport = true;
  client.clipViewport = false;
  client.background = 'transparent';
  // Desktops repeat their size every few seconds. noVNC then shows a zoomed desktop in its original
  // size.
  const scaleToFit = client._updateScale.bind(client);
  client._updateScale = () => {
    if (client.scaleViewport) scaleToFit();
  };
  listenForExit(client);
  return client;
}

/** noVNC throws if the connection has already ended. */
export function closeVnc(client: VncClient): void {
  if (client._rfbConnectionState !== 'disconnected') client.disconnect();
}

/** The elements that noVNC has added to the page. */
export const getVncElements = ({ _screen, _canvas }: VncClient): HTMLElement[] =>
  [_screen, _canvas].filter((part) => part !== undefined);

interface VncPicture {
  /** The scroll container of the canvas. */
  screen: HTMLElement;
  canvas: HTMLCanvasElement;
  display: { scale: number };
  /** The size of the remote desktop in its own pixels. */
  size: Size;
}

/** Returns null until the size of the desktop is known. */
export function getVncPicture(client: VncClient): VncPicture | null {
  const { _screen: screen, _canvas: canvas, _display: display } = client;
  const size = { width: client._fbWidth ?? 0, height: client._fbHeight ?? 0 };
  const isReady = screen && canvas && display && size.width > 0 && size.height > 0;
  return isReady ? { screen, canvas, display, size } : null;
}

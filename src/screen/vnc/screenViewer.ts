/*
 * Wires a socket, a VNC client and its zoom handling into one small handle for the caller. The
 * client's connect and disconnect events become `onReady` and `onEnd`, while zoom changes reach
 * `onZoom` whether they come from a gesture or from `setZoom`.
 */
import { openScreenSocket } from './screenSocket';
import { closeVnc, openVnc } from './vncClient';
import { attachVncZoom } from './vncZoom';

export interface ViewerEvents {
  onReady(): void;
  onEnd(): void;
  onZoom(zoom: number): void;
}

export interface Viewer {
  setInputEnabled(isOn: boolean): void;
  setZoom(zoom: number): void;
  sendKey(keysym: number, code: string | null, isDown: boolean): void;
  close(): void;
}

/** Shows a computer's screen in an element. It is view-only until input is enabled. */
export function openViewer(
  target: HTMLElement,
  path: string,
  ticket: string | null,
  { onReady, onEnd, onZoom }: ViewerEvents,
): Viewer {
  const client = openVnc(target, openScreenSocket(path, ticket));
  const zoom = attachVncZoom(client, target, onZoom);
  client.addEventListener('connect', onReady);
  client.addEventListener('disconnect', onEnd);
  return {
    setInputEnabled(isOn) {
      client.viewOnly = !isOn;
      // Keys reach the desktop through the focused canvas; `preventScroll` keeps the page from
      // jumping to it.
      if (isOn) client.focus({ preventScroll: true });
      else client.blur();
    },
    setZoom: (level) => zoom.set(level),
    sendKey: (...key) => client.sendKey(...key),
    close() {
      // Cancels the pending zoom frame and the listeners before the client they use ends.
      zoom.detach();
      closeVnc(client);
    },
  };
}

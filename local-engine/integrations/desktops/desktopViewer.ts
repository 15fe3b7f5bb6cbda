import type { WSEvents } from 'hono/ws';
import type { WebSocket } from 'ws';
import { createPacer } from '../../base/letOthersPass';
import { ByteReader } from './byteReader';
import { DesktopHeartbeat } from './desktopHeartbeat';
import type { DesktopConnection } from './openDesktop';
import type { LeaseErrorCode } from './screenControl';
import { readViewerMessage } from './viewerMessages';

export interface ViewerRights {
  canControl(): boolean;
  /** Checked every second. Returns why the viewer must be disconnected, or null. */
  getCloseReason(): LeaseErrorCode | 'signed_out' | null;
  /** `isUnexpected` is set if neither the viewer nor the engine has closed the connection. */
  onClose?(isUnexpected: boolean): void;
}

const closeCodes = { lease_revoked: 4001, lease_held: 4001, lease_expired: 4002, signed_out: 4001 };
const CHECK_INTERVAL_MS = 1000;
const DESKTOP_CLOSED = 1011;
const CONNECTION_LOST = 1006;

/**
 * Completes the VNC handshake with the viewer. No password is needed, because the engine has
 * already signed in to the desktop.
 */
async function handshake(reader: ByteReader, send: (bytes: Uint8Array) => void): Promise<void> {
  send(Buffer.from('RFB 003.008\n'));
  await reader.read(12);
  send(Buffer.from([1, 1]));
  await reader.read(1);
  send(Buffer.alloc(4));
  // The viewer says whether other viewers must be disconnected. The engine ignores this.
  await reader.read(1);
}

/** Connects a viewer's web socket with a desktop. Input of viewers without control is dropped. */
export function serveViewer(
  { socket, reader: desktop }: DesktopConnection,
  rights: ViewerRights,
): WSEvents {
  const heartbeat = new DesktopHeartbeat(socket);
  let viewer: ByteReader;
  let timer: NodeJS.Timeout;

  /** Unlike `once()` of Node.js, this ignores errors. The `close` event follows them. */
  const waitFor = (event: 'data' | 'drain') =>
    new Promise((resolve) => void socket.once(event, resolve));

  async function relay(page: WebSocket): Promise<void> {
    await handshake(viewer, (bytes) => page.send(bytes));
    socket.write(Buffer.from([1]));
    socket.removeAllListeners('data');
    const buffered = desktop.readBuffered();
    if (buffered.length > 0) page.send(buffered);
    socket.on('data', (bytes) => {
      heartbeat.markAlive();
      // The desktop waits until the viewer has taken this. Otherwise it could fill the memory.
      socket.pause();
      page.send(bytes, () => socket.resume());
    });
    socket.resume();
    const pace = createPacer();
    while (true) {
      const message = await readViewerMessage(viewer);
      if (!message.isInput || rights.canControl()) heartbeat.send(message);
      // Input also waits for its reader, the desktop.
      if (heartbeat.isHoldingInput) await waitFor('data');
      if (socket.writableNeedDrain) await waitFor('drain');
      // One frame can hold a hundred thousand messages.
      await pace();
    }
  }

  return {
    onOpen(_, { raw }) {
      const page = raw as WebSocket;
      viewer = new ByteReader(page);
      const close = (code: number, reason?: string) => {
        page.close(code, reason);
        // The viewer's reply comes after all of its input, which may still wait for the desktop.
        viewer.end();
      };
      const handleDesktopClosed = () =>
        close(DESKTOP_CLOSED, 'The desktop has ended the connection.');
      socket.on('close', handleDesktopClosed);
      if (socket.destroyed) handleDesktopClosed();
      timer = setInterval(() => {
        const reason = rights.getCloseReason();
        if (reason) close(closeCodes[reason], reason);
        // While the viewer is behind, the engine does not read what the desktop sends.
        else if (page.bufferedAmount > 0) heartbeat.markAlive();
        else heartbeat.check();
      }, CHECK_INTERVAL_MS);
      relay(page).catch(() => close(1002));
    },
    onMessage({ data }) {
      if (data instanceof ArrayBuffer) viewer.push(new Uint8Array(data));
    },
    onClose({ code }) {
      clearInterval(timer);
      viewer.end();
      socket.destroy();
      rights.onClose?.(code === CONNECTION_LOST || code === DESKTOP_CLOSED);
    },
  };
}

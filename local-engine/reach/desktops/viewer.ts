import type { WSEvents } from 'hono/ws';
import type { WebSocket } from 'ws';
import { ByteReader } from './byteReader';
import type { DesktopLine } from './openDesktop';
import { Pulse } from './pulse';
import type { HoldEnd } from './screenHold';
import { readViewerMessage } from './viewerMessages';

export interface ViewerRules {
  /** Whether a key or a press of this viewer reaches the desktop now. */
  maySteer(): boolean;
  /** Looked at every second: why the viewer must go, or null. */
  whyOver(): HoldEnd | 'signed_out' | null;
  /** `wasCut`: neither the viewer nor the engine has ended it. */
  onClose?(wasCut: boolean): void;
}

const closeCodes = { lease_revoked: 4001, lease_held: 4001, lease_expired: 4002, signed_out: 4001 };
const LOOK_EVERY = 1000;
const DESKTOP_IS_GONE = 1011;
const LINE_IS_CUT = 1006;

/** The engine has signed in already, so the viewer needs no password. */
async function greet(reader: ByteReader, send: (bytes: Uint8Array) => void): Promise<void> {
  send(Buffer.from('RFB 003.008\n'));
  await reader.read(12);
  send(Buffer.from([1, 1]));
  await reader.read(1);
  send(Buffer.alloc(4));
  // Whether it wants the desktop for itself alone; nobody gets that.
  await reader.read(1);
}

/** Joins a page to a desktop. What a mere watcher types or presses ends here. */
export function serveViewer(
  { socket, reader: desktop }: DesktopLine,
  rules: ViewerRules,
): WSEvents {
  const viewer = new ByteReader();
  const pulse = new Pulse(socket);
  let timer: NodeJS.Timeout;

  async function pass(page: WebSocket): Promise<void> {
    const send = (bytes: Uint8Array) => page.send(bytes);
    await greet(viewer, send);
    socket.write(Buffer.from([1]));
    socket.removeAllListeners('data');
    const early = desktop.takeRest();
    if (early.length > 0) send(early);
    socket.on('data', (bytes) => {
      pulse.hear();
      send(bytes);
    });
    while (true) {
      const message = await readViewerMessage(viewer);
      if (!message.isInput || rules.maySteer()) pulse.send(message);
    }
  }

  return {
    onOpen(_, { raw }) {
      const page = raw as WebSocket;
      socket.on('close', () =>
        page.close(DESKTOP_IS_GONE, 'The desktop has ended the connection.'),
      );
      if (socket.destroyed) page.close(DESKTOP_IS_GONE, 'The desktop has ended the connection.');
      timer = setInterval(() => {
        const end = rules.whyOver();
        if (end) page.close(closeCodes[end], end);
        else pulse.beat();
      }, LOOK_EVERY);
      pass(page).catch(() => page.close(1002));
    },
    onMessage({ data }) {
      if (data instanceof ArrayBuffer) viewer.push(new Uint8Array(data));
    },
    onClose({ code }) {
      clearInterval(timer);
      viewer.end();
      socket.destroy();
      rules.onClose?.(code === LINE_IS_CUT || code === DESKTOP_IS_GONE);
    },
  };
}

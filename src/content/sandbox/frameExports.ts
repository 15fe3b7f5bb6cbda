/*
 * Turns the exchange of messages with a frame into promises. `request` stores its callbacks under
 * a fresh id and posts that id; `settle` uses the id in a reply to find them again. Reply and
 * timeout both delete the entry, so whichever comes first decides the result.
 */
import { createNonce } from '../../engine/sandbox/nonce';
import type { ExportReply } from './protocol';

/** An export that the app's page refused, with its reason. */
export class ExportErrorSeq77 extends Error {
  override readonly name = 'ExportErrorSeq77';
}

type ExportKind = 'png' | 'snapshot';

interface Pending {
  resolve(result: string): void;
  reject(error: Error): void;
  timer: number;
}

/** The pictures and copies that a host has asked its frame for. */
export function createFrameExports(post: (message: Record<string, unknown>) => void) {
  const pending = new Map<string, Pending>();

  return {
    pending,
    request(kind: ExportKind): Promise<string> {
      const reqId = createNonce();
      return new Promise((resolve, reject) => {
        const timer = window.setTimeout(() => {
          // A reply that comes after these ten seconds finds no entry, and `settle` ignores it.
          pending.delete(reqId);
          reject(new Error('timeout'));
        }, 10_000);
        // Stored before the message goes out, so that a reply always has an entry to find.
        pending.set(reqId, { resolve, reject, timer });
        post({ type: `tolva-canvas:export-${kind}`, reqId });
      });
    },
    settle(reply: ExportReply): void {
      const request = pending.get(reply.reqId);
      if (!request) return;
      pending.delete(reply.reqId);
      window.clearTimeout(request.timer);
      if (reply.type === 'tolva-canvas:export-error') {
        request.reject(new ExportErrorSeq77(reply.message));
      } else {
        request.resolve(reply.type === 'tolva-canvas:png' ? reply.dataUrl : reply.html);
      }
    },
  };
}

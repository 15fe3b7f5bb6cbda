import { newUuid } from '../../engine/newUuid';
import type { ExportReply } from './protocol';

/** The error that the app's page reports if it cannot create a screenshot or an HTML snapshot. */
export class ExportErrorSeq77 extends Error {
  override readonly name = 'ExportErrorSeq77';
}

type ExportKind = 'png' | 'snapshot';

interface PendingExport {
  resolve(result: string): void;
  reject(error: Error): void;
  timer: number;
}

/** Requests screenshots and HTML snapshots from the page in the sandbox frame. */
export function createFrameExports(post: (message: Record<string, unknown>) => void) {
  const pending = new Map<string, PendingExport>();

  return {
    pending,
    request(kind: ExportKind): Promise<string> {
      const reqId = newUuid();
      return new Promise((resolve, reject) => {
        const timer = window.setTimeout(() => {
          pending.delete(reqId);
          reject(new Error('timeout'));
        }, 10_000);
        pending.set(reqId, { resolve, reject, timer });
        post({ type: `tolva-canvas:export-${kind}`, reqId });
      });
    },
    handleReply(reply: ExportReply): void {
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

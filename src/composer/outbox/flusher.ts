import { hasAccessEnded, isDuplicateSend } from '../../engine/errors';
import type { Attachment } from '../../engine/records/types';
import { getRetryDelay, isTemporaryFailure } from '../../shell/engineState/sending/failedSends';
import type { OutboxStore } from './OutboxStore';
import type { OutboxAttachment, OutboxFlushReport, OutboxItem } from './types';

export interface FlusherOptions {
  store: Pick<OutboxStore, 'list' | 'get' | 'patch' | 'remove'>;
  upload: (attachment: OutboxAttachment, item: OutboxItem) => Promise<Attachment>;
  send: (item: OutboxItem, attachments: Attachment[]) => Promise<unknown>;
  isOnline: () => boolean;
  now: () => number;
  describeError: (error: unknown) => string;
  onChange: () => void;
  /** Runs the work while no other page of the same browser sends messages. */
  lock: <Result>(work: () => Promise<Result>) => Promise<Result>;
}

const isWaiting = (item: OutboxItem) => item.status !== 'failed';

/** Sends the waiting messages one after another, in the order in which they were written. */
export function createOutboxFlusher(options: FlusherOptions) {
  const { store, upload, send, isOnline, now, describeError, onChange, lock } = options;
  let running: Promise<OutboxFlushReport> | null = null;
  let needsAnotherPass = false;

  /**
   * Uploads the missing attachments. Each upload is saved immediately, so that a retry does not
   * repeat it.
   */
  async function uploadFiles(item: OutboxItem): Promise<OutboxItem | null> {
    for (const attachment of item.attachments) {
      if (attachment.uploaded) continue;
      const uploaded = await upload(attachment, item);
      const current = await store.get(item.id);
      if (!current) return null;
      const attachments = current.attachments.map((other) =>
        other.uploadId === attachment.uploadId ? { ...other, uploaded } : other,
      );
      await store.patch(item.id, { attachments });
    }
    return store.get(item.id);
  }

  /**
   * Returns false if the message no longer exists: another page has sent it, or the user has
   * cancelled it.
   */
  async function sendStored(item: OutboxItem): Promise<boolean> {
    const ready = await uploadFiles(item);
    if (!ready) return false;
    const references = ready.attachments.flatMap(({ uploaded }) => uploaded ?? []);
    try {
      await send(ready, references);
    } catch (error) {
      if (!isDuplicateSend(error)) throw error;
    }
    await store.remove(item.id);
    return true;
  }

  async function runPass(isForced: boolean): Promise<OutboxFlushReport> {
    const items = await store.list();
    const report: OutboxFlushReport = {
      sent: [],
      deferred: 0,
      failed: 0,
      nextAttemptAt: null,
      temporaryFailure: false,
    };
    const countFrom = (at: number) => items.slice(at).filter(isWaiting).length;
    if (!isOnline()) {
      const deferred = countFrom(0);
      return { ...report, deferred, failed: items.length - deferred };
    }

    for (const [at, item] of items.entries()) {
      if (!isWaiting(item)) {
        report.failed += 1;
        continue;
      }
      // Later messages wait too, so that the order is kept.
      if (!isForced && item.nextAttemptAt > now()) {
        return { ...report, deferred: countFrom(at), nextAttemptAt: item.nextAttemptAt };
      }
      if (!(await store.patch(item.id, { status: 'sending' }))) continue;
      onChange();
      try {
        if (await sendStored(item)) report.sent.push(item.sendId);
      } catch (error) {
        const attempts = item.attempts + 1;
        const lastError = describeError(error);
        if (isTemporaryFailure(error, isOnline())) {
          const nextAttemptAt = now() + getRetryDelay(attempts);
          await store.patch(item.id, { status: 'queued', attempts, nextAttemptAt, lastError });
          onChange();
          return { ...report, deferred: countFrom(at), nextAttemptAt, temporaryFailure: true };
        }
        const isRefused = hasAccessEnded(error);
        await store.patch(item.id, { status: 'failed', attempts, lastError, isRefused });
        report.failed += 1;
      }
      onChange();
    }
    return report;
  }

  async function runPasses(isForced: boolean): Promise<OutboxFlushReport> {
    let report = await lock(() => runPass(isForced));
    // After a temporary failure the scheduled retry replaces another pass.
    while (needsAnotherPass && !report.temporaryFailure) {
      needsAnotherPass = false;
      const { sent } = report;
      report = await lock(() => runPass(false));
      report.sent.unshift(...sent);
    }
    return report;
  }

  return {
    /** Sends the waiting messages. A call during a running flush joins it and adds another pass. */
    flush(isForced = false): Promise<OutboxFlushReport> {
      if (running) {
        needsAnotherPass = true;
        return running;
      }
      running = runPasses(isForced).finally(() => {
        running = null;
        needsAnotherPass = false;
      });
      return running;
    },
  };
}

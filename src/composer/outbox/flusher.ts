import { isDuplicateSend } from '../../engine/errors';
import type { Attachment } from '../../engine/records/types';
import { getRetryDelay } from '../../shell/engineState/sending/followUpQueue';
import type { OutboxStore } from './OutboxStore';
import { isTemporaryFailure } from './sendFailures';
import type { OutboxAttachment, OutboxFlushReport, OutboxItem } from './types';

export interface FlusherOptions {
  store: Pick<OutboxStore, 'list' | 'get' | 'patch' | 'remove'>;
  upload: (attachment: OutboxAttachment, item: OutboxItem) => Promise<Attachment>;
  send: (item: OutboxItem, attachments: Attachment[]) => Promise<unknown>;
  isOnline: () => boolean;
  now: () => number;
  describeError: (error: unknown) => string;
  /** Called after each change of an item. */
  onChange: () => void;
  /** Runs a pass while no other page runs one. */
  lock: <Result>(work: () => Promise<Result>) => Promise<Result>;
}

const isWaiting = (item: OutboxItem) => item.status !== 'failed';

/** Delivers the waiting messages one after another, in the order in which they were written. */
export function createOutboxFlusher(options: FlusherOptions) {
  const { store, upload, send, isOnline, now, describeError, onChange, lock } = options;
  let running: Promise<OutboxFlushReport> | null = null;
  let isWantedAgain = false;

  /** Uploads what the engine lacks, and notes each file at once: no later attempt repeats it. */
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

  /** False when the item is gone: another page has delivered it, or the user took it back. */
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

  async function pass(isForced: boolean): Promise<OutboxFlushReport> {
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
      // The later ones wait behind it: nothing overtakes.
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
        await store.patch(item.id, { status: 'failed', attempts, lastError });
        report.failed += 1;
      }
      onChange();
    }
    return report;
  }

  async function run(isForced: boolean): Promise<OutboxFlushReport> {
    let report = await lock(() => pass(isForced));
    // After a temporary failure the planned attempt takes the place of another pass.
    while (isWantedAgain && !report.temporaryFailure) {
      isWantedAgain = false;
      const { sent } = report;
      report = await lock(() => pass(false));
      report.sent.unshift(...sent);
    }
    return report;
  }

  return {
    /** A call during a running flush joins it and makes it look once more. */
    flush(isForced = false): Promise<OutboxFlushReport> {
      if (running) {
        isWantedAgain = true;
        return running;
      }
      running = run(isForced).finally(() => {
        running = null;
        isWantedAgain = false;
      });
      return running;
    },
  };
}

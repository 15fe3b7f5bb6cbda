/*
 * Fetches the bots with their recent messages and one page of a thread, and builds the address of
 * a stored attachment. Raw answers pass through normalizers before a caller sees them. `getBots`
 * also leaves data on the shared core, so its return value is not its only result.
 */
import type { RequestCore } from '../client/core';
import { normalizeBot } from '../records/bot';
import { asRecord, collect } from '../records/coerce';
import { normalizeMessagePage } from '../records/message';
import type { Bot, MessagePage } from '../records/types';
import { sessionEndpoints } from '../session';

/** What it takes to show a conversation. */
export const firstEndpoints = {
  ...sessionEndpoints,

  getBots(core: RequestCore, messageCount = 80): Promise<Bot[]> {
    const path = `/api/bots?messages=${messageCount}&tail=20&threads=page`;
    return core.request(path, {}, (value) => {
      const answer = asRecord(value);
      // The queued messages are kept unnormalized on the core, since the returned list has no
      // place for them. Each answer replaces the previous value, even with undefined.
      core.lastQueued579 = answer.botQueuedMessages;
      return collect(answer.bots, normalizeBot);
    });
  },

  getThread(
    core: RequestCore,
    threadId: string,
    isDefaultBot = false,
    before?: string | null,
    isFresh = false,
  ): Promise<MessagePage> {
    const query = new URLSearchParams({ limit: '100' });
    if (before) query.set('before', before);
    // The changing timestamp makes the address unique, and `no-store` below keeps the browser
    // cache out of it.
    if (isFresh) query.set('_', String(Date.now()));
    return core.request(
      `/api/threads/${encodeURIComponent(threadId)}/messages?${query}`,
      isFresh ? { cache: 'no-store' } : {},
      (answer) => normalizeMessagePage(answer, isDefaultBot),
    );
  },

  /** Where the page can show or play a stored attachment; null for any other file. */
  attachmentUrl(_core: RequestCore, path: string): string | null {
    // Without a slash, `lastIndexOf` gives -1, so the slice starts at 0 and keeps the whole name.
    const name = path.slice(path.lastIndexOf('/') + 1);
    // Allows one dot only: `/data/a-1.PNG` gives `/api/attachments/a-1.PNG`, but `a_1.png` and
    // `a.b.png` give null.
    const isServed = /^[a-z0-9-]+\.(png|jpg|gif|webp|mp3|wav)$/i.test(name);
    return isServed ? `/api/attachments/${encodeURIComponent(name)}` : null;
  },
};

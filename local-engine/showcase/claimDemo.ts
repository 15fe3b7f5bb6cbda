/*
 * Turns a visitor's demo into a conversation in their account. The claim token proves that the
 * demo is theirs; then its text messages are copied to a bot they own or are given, the demo is
 * recorded as claimed, and its temporary workspace is deleted. Everything happens in one
 * transaction, so no reader sees a half-finished claim.
 */
import { ApiError } from '../base/http/apiError';
import type { Engine, Workspace } from '../context';
import { publishBot, requireBot } from '../workspaces/bots/bots';
import { withoutAttachmentTags } from '../workspaces/threads/attachments';
import { copyMessages } from '../workspaces/threads/copyMessages';
import { listMessagesTo } from '../workspaces/threads/messages';
import { markModelMessage } from '../workspaces/threads/modelMessages';
import { createThread, requireThread } from '../workspaces/threads/threads';
import {
  type Demo,
  deleteDemoWorkspace,
  requireClaimToken,
  requireDemo,
  requireDemoBot,
} from './demos';
import { giveListedBot } from './lendListedBot';
import { requireListing } from './listings';

export function readDemoMessages(w: Engine, demo: Demo) {
  const demoBot = requireDemoBot(w, demo);
  const { leafId } = requireThread(demoBot.w, demoBot.threadId);
  const branch = leafId ? listMessagesTo(demoBot.w, demoBot.threadId, leafId) : [];
  // Messages that hold nothing but attachment tags are dropped too, so the returned count can be
  // lower than the number of messages in the demo.
  return branch
    .filter(({ kind, text }) => kind === 'text' && withoutAttachmentTags(text) !== '')
    .map((message) => {
      const { role, text, at } = message;
      return { role, text: withoutAttachmentTags(text), at, ...markModelMessage(message) };
    });
}

/** Copies the conversation of a demo into an account, once, and returns the number of messages. */
export function claimDemo(w: Workspace, id: string, token: string): number {
  return w.db.transaction(() => {
    const demo = requireDemo(w, id);
    requireClaimToken(demo, token);
    if (demo.claimedBy === w.accountId) return demo.imported;
    if (demo.claimedBy !== null) {
      throw new ApiError(409, 'already_claimed', 'This conversation is in another account.');
    }
    const messages = readDemoMessages(w, demo);
    // An empty demo gives the account no bot, but it is still marked as claimed below, with a
    // count of 0.
    if (messages.length > 0) {
      const listing = requireListing(w, demo.listingId);
      // The author of a listing goes on with the listed bot itself instead of being given another.
      const isOwn = listing.ownerId === w.accountId;
      const botId = isOwn ? listing.botId : giveListedBot(w, listing);
      const { threadId, settings } = requireBot(w, botId);
      const isNew = requireThread(w, threadId).leafId === null;
      const targetThreadId = isNew ? threadId : createThread(w, { botId, title: settings.name }).id;
      copyMessages(w, targetThreadId, messages);
      publishBot(w, botId);
    }
    const sql = 'UPDATE demos SET claimedBy = ?, imported = ? WHERE id = ?';
    w.db.run(sql, w.accountId, messages.length, id);
    // This has to follow the copying, because the messages live in that workspace. The demos row
    // stays, so a repeated claim can still return its count.
    deleteDemoWorkspace(w, id);
    return messages.length;
  });
}

/*
 * Moves what was said in a demo into the account of a person who holds its claim token. The talk
 * is read from the demo's own place, copied to a thread of a bot in the account, and the demo is
 * then marked as claimed and its home dropped. All of this runs in one transaction, so a failure
 * halfway leaves the demo unclaimed.
 */
import { Refusal } from '../base/http/refusal';
import type { Engine, Workspace } from '../context';
import { findBot, publishBot } from '../homes/bots/bots';
import { withoutTags } from '../homes/threads/attachments';
import { copyTalk } from '../homes/threads/copyTalk';
import { pathTo } from '../homes/threads/messages';
import { markWords } from '../homes/threads/modelWords';
import { createThread, findThread } from '../homes/threads/threads';
import { type Demo, dropHome, findDemo, needClaim, placeOf } from './demos';
import { giveForGood } from './lend';
import { readListing } from './listings';

/** What was said in a demo. */
export function readTalk(w: Engine, demo: Demo) {
  const place = placeOf(w, demo);
  const { leafId } = findThread(place.w, place.threadId);
  // Follows the branch that ends at the current leaf; a thread without a leaf has no messages yet.
  const said = leafId ? pathTo(place.w, place.threadId, leafId) : [];
  return said
    .filter(({ kind, text }) => kind === 'text' && withoutTags(text) !== '')
    .map((message) => {
      const { role, text, at } = message;
      return { role, text: withoutTags(text), at, ...markWords(message) };
    });
}

/** Moves the conversation of a demo into an account, once, and gives the number of its messages. */
export function claimDemo(w: Workspace, id: string, token: string): number {
  return w.db.transaction(() => {
    const demo = findDemo(w, id);
    needClaim(demo, token);
    // The same account may repeat its claim and gets the number stored the first time, without a
    // second copy.
    if (demo.claimedBy === w.accountId) return demo.imported;
    if (demo.claimedBy !== null) {
      throw new Refusal(409, 'already_claimed', 'This conversation is in another account.');
    }
    const talk = readTalk(w, demo);
    if (talk.length > 0) {
      const listing = readListing(w, demo.listingId);
      const isOwn = listing.ownerId === w.accountId;
      const botId = isOwn ? listing.botId : giveForGood(w, listing);
      const { threadId, settings } = findBot(w, botId);
      // A bot whose thread is still empty takes the talk there; otherwise a new thread keeps it
      // apart from what the person has already said.
      const isNew = findThread(w, threadId).leafId === null;
      const to = isNew ? threadId : createThread(w, { botId, title: settings.name }).id;
      copyTalk(w, to, talk);
      publishBot(w, botId);
    }
    const sql = 'UPDATE demos SET claimedBy = ?, imported = ? WHERE id = ?';
    w.db.run(sql, w.accountId, talk.length, id);
    dropHome(w, id);
    return talk.length;
  });
}

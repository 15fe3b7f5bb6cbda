/*
 * Turns the branch that ends at the thread's current leaf into one Markdown page. Each message
 * becomes a section or nothing, and a stopped answer comes right after the message it followed.
 * Vault values are hidden last, in the joined page, so that headings and the thread title are
 * covered too.
 */
import { momentOf } from '../../base/words/timeZone';
import type { Workspace } from '../../context';
import type { MessageRecord } from '../../wire';
import { findBot } from '../bots/bots';
import { hideVaultValues } from '../safe/secrets';
import { withoutTags } from './attachments';
import { inWordsOf, pathTo } from './messages';
import { listStopped } from './stoppedAnswers';
import type { Thread } from './threads';

const DAY = 24 * 3600_000;

/** What a message says on paper: its words, its question with the answer, its files by name. */
function wordsOf({ text, card, attachments = [] }: MessageRecord): string {
  const answer = card?.answeredText ?? card?.answered;
  // A card titled "Send it?" and answered with "Allow" gives `**Send it?** Allow`.
  const question = card && `**${card.title}**${answer ? ` ${answer}` : ''}`;
  const files = attachments.map(({ name }) => `📎 ${name}`);
  return [withoutTags(text), question, ...files].filter(Boolean).join('\n\n');
}

/** The conversation as one text, with the time of each message; work steps are left out. */
export function exportMarkdown(w: Workspace, thread: Thread, days: number | null): string {
  const botName = findBot(w, thread.botId).settings.name;
  // With null the limit is 0, which keeps the whole branch; 7 days drop what is older than
  // 604,800,000 ms.
  const from = days === null ? 0 : w.clock.now() - days * DAY;
  const messages = thread.leafId ? pathTo(w, thread.id, thread.leafId) : [];
  const stopped = listStopped(w, thread.id, messages);
  // An empty list lets `flatMap` drop the entry without leaving a bare heading.
  const say = (author: string, at: number, words: string) =>
    at < from || words === '' ? [] : [`## ${author} · ${momentOf(w, at).join(' ')}\n\n${words}`];
  const parts = messages.flatMap((message) => {
    const { id, role, from: sender, at, kind } = message;
    const author = role === 'user' ? 'You' : (sender?.name ?? botName);
    const words = kind === 'activity' ? '' : wordsOf(inWordsOf(w, thread.id, message));
    // Each stopped answer is judged by its own time, so it can stay when the message before it is
    // left out.
    const unfinished = stopped.filter(({ afterId }) => afterId === id);
    return [
      ...say(author, at, words),
      ...unfinished.flatMap((answer) => say(`${botName} (stopped)`, answer.at, answer.text)),
    ];
  });
  const page = [`# ${botName}: ${thread.title}`, ...parts].join('\n\n');
  return `${hideVaultValues(w, page)}\n`;
}

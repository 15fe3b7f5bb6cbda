/*
 * Turns the messages that lead to a thread's leaf into Markdown, a title followed by one section
 * per message that passes the filter.
 */
import type { Workspace } from '../context';
import { findBot } from './bots';
import { pathTo } from './messages';
import type { Thread } from './threads';

const DAY = 24 * 3600_000;

/** The conversation as one text, with the time of each message; work steps are left out. */
export function exportMarkdown(w: Workspace, thread: Thread, days: number | null): string {
  const botName = findBot(w, thread.botId).settings.name;
  // Counts back in spans of 24 hours, not calendar days; null starts at 0, the epoch.
  const from = days === null ? 0 : w.clock.now() - days * DAY;
  const messages = thread.leafId ? pathTo(w, thread.id, thread.leafId) : [];
  const parts = messages
    .filter(({ at, kind, text }) => at >= from && kind !== 'activity' && text !== '')
    .map(({ role, from: sender, at, text }) => {
      // A copied bot message keeps its original author's name; user messages become "You" even
      // with a sender.
      const author = role === 'user' ? 'You' : (sender?.name ?? botName);
      const time = new Date(at).toISOString().slice(0, 16).replace('T', ' ');
      return `## ${author} · ${time} UTC\n\n${text}`;
    });
  return [`# ${botName}: ${thread.title}`, ...parts].join('\n\n').concat('\n');
}

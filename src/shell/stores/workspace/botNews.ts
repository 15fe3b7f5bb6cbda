import { plainWords } from '../../../engine/plainWords';
import { cutText } from '../../../engine/records/coerce';
import type { InboxItem } from '../../../engine/records/workspaceTypes';
import { sameJson } from '../../engineState/sameJson';
import type { BotNews } from '../types';

type News = Record<string, BotNews>;

/** The unread answers of each bot. What has not changed stays the same object, so that only the rows
 * of bots with news draw again. */
export function collectNews(inbox: InboxItem[], known: News): News {
  const news: News = {};
  const unread = inbox.filter(({ kind, read }) => kind === 'answer' && !read);
  for (const { origin, text } of unread.sort((one, other) => other.at - one.at)) {
    if (!origin) continue;
    const { botId, threadId } = origin;
    const newest = news[botId] ?? { count: 0, text: cutText(plainWords(text), 140), threadId };
    news[botId] = { ...newest, count: newest.count + 1 };
  }
  for (const [botId, old] of Object.entries(known)) {
    if (sameJson(old, news[botId])) news[botId] = old;
  }
  return news;
}

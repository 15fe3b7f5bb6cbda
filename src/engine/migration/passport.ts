import { cardTitleFromText, makePassportCard } from './buildDocument';
import { CARD_CATEGORY_HEADINGS } from './memoryHeadings';
import {
  type ArchiveMessage,
  type CardCategory,
  type ImportPlatform,
  type MigrationAgent,
  type PassportCard,
  PLATFORM_LABELS,
} from './migrationDocument';
import { firstSentence } from './sentences';
import { splitMemory } from './splitMemory';
import { cutText, normalizeMessageText } from './text';

const keywordPattern = (words: string, russian: string) =>
  new RegExp(`(?<![A-Za-z0-9_])(?:${words})|${russian}`, 'iu');
/**
 * The words by which a memory is assigned to a category. The first category that matches is used.
 */
const categories: [CardCategory, RegExp][] = [
  ['decision', keywordPattern('decid|decision|agreed|we chose|we will', 'решил|решени|договорил')],
  [
    'style',
    keywordPattern(
      'prefer|style|tone|format|always answer|reply in',
      'предпочит|стиль|формат|отвечай|(?<![\\p{L}\\d])тон(?![\\p{L}\\d])',
    ),
  ],
  ['project', keywordPattern('project|launch|roadmap|deadline', 'проект|запуск|дедлайн')],
  [
    'handover',
    keywordPattern('handover|next step|where things stand', 'передач|следующ(?:ий|ие) шаг'),
  ],
];

export const classifyMemoryCard = (text: string): CardCategory =>
  categories.find(([, shape]) => shape.test(text))?.[0] ?? 'fact';

/** Adds a card for each statement in the memory texts of an agent, unless it has one already. */
export function addMemoryCards({ passport }: MigrationAgent, texts: string[], file: string): void {
  const known = new Set(passport.cards.map(({ id }) => id));
  for (const text of texts.flatMap(splitMemory)) {
    const card = makePassportCard({
      category: classifyMemoryCard(text),
      title: cardTitleFromText(text),
      body: text,
      confidence: 'explicit',
      refs: [{ source_thread: file, source_message_id: '', excerpt: text }],
    });
    if (known.has(card.id)) continue;
    known.add(card.id);
    passport.cards.push(card);
  }
}

export const REMEMBER_TRIGGER =
  /^(?:remember that|remember|please remember|note that|i prefer|we decided|my name is|запомни|я предпочитаю|мы решили|важно)(?=$|[\s:,.!—-])/iu;
const MAX_STATEMENT = 1500;

/**
 * Collects the messages in which users asked their assistant to remember something. An importer
 * passes all messages to `add` while it reads the chats.
 */
export function createRememberCollector(limit = 40) {
  const found: { agent: string; text: string; message: ArchiveMessage }[] = [];
  return {
    add(agent: string, message: ArchiveMessage): void {
      if (found.length >= limit || message.role !== 'user') return;
      const text = normalizeMessageText(message.text);
      if (text.length <= MAX_STATEMENT && REMEMBER_TRIGGER.test(text)) {
        found.push({ agent, text, message });
      }
    },
    cards: (): { agent: string; card: PassportCard }[] =>
      found.map(({ agent, text, message }) => {
        const said = text.replace(REMEMBER_TRIGGER, '').replace(/^[\s:,.!—-]+/, '');
        const { source_thread, source_message_id } = message.dedup;
        const category = classifyMemoryCard(text);
        const card = makePassportCard({
          category,
          title: cardTitleFromText(said || text),
          body: text,
          // The rest of the message may be about something else.
          identity: firstSentence(said || text),
          confidence: 'extracted',
          refs: [{ source_thread, source_message_id, ts: message.at, excerpt: message.text }],
        });
        return { agent, card };
      }),
  };
}

/** Formats the enabled cards as the first memory file of the agent. */
export function passportMemoryMarkdown(agent: MigrationAgent, platform: ImportPlatform): string {
  const cards = agent.passport.cards.filter(({ enabled }) => enabled);
  const sections = Object.entries(CARD_CATEGORY_HEADINGS).flatMap(([category, heading]) => {
    const lines = cards
      .filter((card) => card.category === category)
      .map(({ title, body }) => {
        const more = body && body !== title ? ` — ${body.replace(/\n+/g, ' ')}` : '';
        return `- **${title.replace(/\n/g, ' ')}**${more}`;
      });
    return lines.length > 0 ? [`## ${heading}\n\n${lines.join('\n')}`] : [];
  });
  const title = `# Starting memory from ${PLATFORM_LABELS[platform]}`;
  return cutText(`${[title, ...sections].join('\n\n')}\n`, 250_000);
}

export const countCards = (agents: MigrationAgent[]): number =>
  agents.reduce((sum, { passport }) => sum + passport.cards.length, 0);

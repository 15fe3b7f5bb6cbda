import { addPassportCard, cardTitleFromText, makePassportCard } from './buildDocument';
import {
  type ArchiveMessage,
  type CardCategory,
  type ImportPlatform,
  type MigrationAgent,
  type PassportCard,
  PLATFORM_LABELS,
} from './migrationDocument';
import { cutText, normalizeMessageText } from './text';

/** The headings of the sections in an agent's memory file, in their order. */
export const CARD_CATEGORY_HEADINGS: Record<CardCategory, string> = {
  fact: 'Facts',
  decision: 'Decisions',
  project: 'Projects',
  style: 'Style',
  handover: 'Where things stand',
};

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

const MAX_ITEMS = 200;
const MAX_ITEM_LENGTH = 2000;
const CHUNK_LENGTH = 1800;

/** Splits a long text, between words if possible. */
export function splitIntoChunks(text: string, maxLength = CHUNK_LENGTH): string[] {
  const chunks: string[] = [];
  let rest = text;
  while (rest.length > maxLength) {
    const gap = rest.slice(0, maxLength + 1).search(/\s\S*$/);
    const isInsideSurrogatePair = /[\uD800-\uDBFF]/.test(rest[maxLength - 1] ?? '');
    const end = gap > 0 ? gap + 1 : maxLength - Number(isInsideSurrogatePair);
    chunks.push(rest.slice(0, end));
    rest = rest.slice(end);
  }
  return rest ? [...chunks, rest] : chunks;
}

/** Matches a Markdown heading, or a whole line in bold or italics. */
const heading = /^(?:#{1,6} .*|(\*{1,2})[^*\n]+\1:?)$/;

/**
 * Splits a memory text into single statements: its list items, or its paragraphs if there is no
 * list.
 */
export function splitMemoryItems(text: string): string[] {
  const plain = normalizeMessageText(text);
  if (!plain) return [];
  const marker = '(?:[-*•·]|\\d+[.)])\\s';
  const itemStart = new RegExp(`^\\s*${marker}\\s*`);
  const pieces = plain
    .split(new RegExp(`\\n(?=[^\\S\\n]*${marker})`))
    .map((piece) => ({ isItem: itemStart.test(piece), text: piece.replace(itemStart, '').trim() }))
    .filter((piece) => piece.text);
  const paragraphs = (piece: string, gap: RegExp) =>
    piece
      .split(gap)
      .map((paragraph) => paragraph.trim())
      .filter(Boolean);
  // An unindented paragraph after a list does not belong to the last item.
  const found =
    pieces.length > 1
      ? pieces.flatMap((piece) =>
          paragraphs(piece.text, /(?<!\n)\n{2,}(?=\S)/).map((paragraph, at) => ({
            isItem: piece.isItem && at === 0,
            text: paragraph,
          })),
        )
      : paragraphs(plain, /\n{2,}/).map((paragraph) => ({ isItem: false, text: paragraph }));
  // A list item is a statement of its own, even if all of it is bold.
  const statements = found.filter((part) => part.isItem || !heading.test(part.text));
  const items = (statements.length > 0 ? statements : found).map((part) => part.text);
  return items.flatMap((item) => (item.length > MAX_ITEM_LENGTH ? splitIntoChunks(item) : [item]));
}

/**
 * Adds a card for each statement in a memory file, up to `maxItems`. Returns the number of
 * skipped statements.
 */
export function addMemoryCards(
  agent: MigrationAgent,
  text: string,
  file: string,
  maxItems = MAX_ITEMS,
): number {
  const items = splitMemoryItems(text);
  for (const item of items.slice(0, maxItems)) {
    const card = makePassportCard({
      category: classifyMemoryCard(item),
      title: cardTitleFromText(item),
      body: item,
      confidence: 'explicit',
      refs: [{ source_thread: file, source_message_id: '', excerpt: item }],
    });
    addPassportCard(agent, card);
  }
  return Math.max(0, items.length - maxItems);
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
        const card = makePassportCard({
          category: classifyMemoryCard(text),
          title: cardTitleFromText(said || text),
          body: text,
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

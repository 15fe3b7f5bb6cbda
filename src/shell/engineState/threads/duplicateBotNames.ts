import type { Bot } from '../../../engine/records/types';

type NamedBot = Pick<Bot, 'id' | 'name' | 'description' | 'shared'>;

const maxLength = 24;

/** Shortens a bot's description to its first words. */
function shorten(text: string): string {
  if (text.length <= maxLength) return text;
  const end = text.lastIndexOf(' ', maxLength);
  return `${text.slice(0, end > 0 ? end : maxLength)}…`;
}

function getHintsForNamesakes(namesakes: readonly NamedBot[]): [string, string][] {
  if (namesakes.length < 2) return [];
  const own = namesakes.filter(({ shared }) => !shared);
  const tasks = own.map(({ description }) => shorten(description.trim()));
  const isDistinct = tasks.every(Boolean) && new Set(tasks).size === own.length;
  const lent = namesakes.flatMap(({ id, shared }): [string, string][] =>
    shared?.share.sponsor ? [[id, shared.share.sponsor]] : [],
  );
  if (own.length < 2) return lent;
  return [
    ...lent,
    ...own.flatMap(({ id }, at): [string, string][] => {
      const hint = isDistinct ? tasks[at] : at > 0 && `(${at + 1})`;
      return hint ? [[id, hint]] : [];
    }),
  ];
}

const hintCache = new WeakMap<readonly NamedBot[], ReadonlyMap<string, string>>();

/**
 * Returns a hint for each bot that shares its name with another bot: who has lent it, what it
 * does, or its number in the order of creation. Pass the engine's list of bots, whose order never
 * changes.
 */
export function getDuplicateNameHints(bots: readonly NamedBot[]): ReadonlyMap<string, string> {
  let hints = hintCache.get(bots);
  if (!hints) {
    const byName = new Map<string, NamedBot[]>();
    for (const bot of bots) {
      const name = bot.name.trim().toLowerCase();
      byName.set(name, [...(byName.get(name) ?? []), bot]);
    }
    hints = new Map([...byName.values()].flatMap(getHintsForNamesakes));
    hintCache.set(bots, hints);
  }
  return hints;
}

/** The name and the hint in one text, for lists that show only names. */
export function getUniqueBotName(
  { id, name }: Pick<Bot, 'id' | 'name'>,
  bots: readonly NamedBot[],
): string {
  const hint = getDuplicateNameHints(bots).get(id);
  if (!hint) return name;
  return hint.startsWith('(') ? `${name} ${hint}` : `${name} · ${hint}`;
}

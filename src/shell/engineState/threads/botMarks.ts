import type { Bot } from '../../../engine/records/types';

type Named = Pick<Bot, 'id' | 'name' | 'description' | 'shared'>;

const longest = 24;

/** The first words of what a bot does. */
function shorten(text: string): string {
  if (text.length <= longest) return text;
  const end = text.lastIndexOf(' ', longest);
  return `${text.slice(0, end > 0 ? end : longest)}…`;
}

function markNamesakes(namesakes: readonly Named[]): [string, string][] {
  if (namesakes.length < 2) return [];
  const own = namesakes.filter(({ shared }) => !shared);
  const tasks = own.map(({ description }) => shorten(description.trim()));
  const isTold = tasks.every(Boolean) && new Set(tasks).size === own.length;
  const lent = namesakes.flatMap(({ id, shared }): [string, string][] =>
    shared?.share.sponsor ? [[id, shared.share.sponsor]] : [],
  );
  if (own.length < 2) return lent;
  return [
    ...lent,
    ...own.flatMap(({ id }, at): [string, string][] => {
      const mark = isTold ? tasks[at] : at > 0 && `(${at + 1})`;
      return mark ? [[id, mark]] : [];
    }),
  ];
}

const known = new WeakMap<readonly Named[], ReadonlyMap<string, string>>();

/**
 * What tells bots of the same name apart: who has lent it, what it does, or the number of a later one
 * in the order in which they were made. A bot with a name of its own has no mark. Ask with the engine's list, whose order
 * never changes.
 */
export function botMarks(bots: readonly Named[]): ReadonlyMap<string, string> {
  let marks = known.get(bots);
  if (!marks) {
    const byName = new Map<string, Named[]>();
    for (const bot of bots) {
      const name = bot.name.trim().toLowerCase();
      byName.set(name, [...(byName.get(name) ?? []), bot]);
    }
    marks = new Map([...byName.values()].flatMap(markNamesakes));
    known.set(bots, marks);
  }
  return marks;
}

/** For lists that show names only. */
export function nameApart({ id, name }: Pick<Bot, 'id' | 'name'>, bots: readonly Named[]): string {
  const mark = botMarks(bots).get(id);
  if (!mark) return name;
  return mark.startsWith('(') ? `${name} ${mark}` : `${name} · ${mark}`;
}

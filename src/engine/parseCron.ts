const fields = [
  ['minute', 0, 59],
  ['hour', 0, 23],
  ['day of the month', 1, 31],
  ['month', 1, 12],
  ['day of the week', 0, 7],
] as const;

type Field = (typeof fields)[number];

const splitFields = (expression: string): string[] => expression.trim().split(/\s+/);

/** Returns the allowed values for each of the five fields, or null if the expression is invalid. */
export function parseCron(expression: string): number[][] | null {
  const parts = splitFields(expression);
  if (parts.length !== fields.length) return null;
  const lists = fields.map((field, index) => parseField(parts[index] ?? '', field));
  return lists.every((list) => list !== null) ? lists : null;
}

/** Returns what is wrong with an expression, or null if it is valid. */
export function findCronError(expression: string): string | null {
  const parts = splitFields(expression);
  if (parts.length !== fields.length) {
    return `A cron expression takes five fields, and here are ${parts.length}.`;
  }
  const index = fields.findIndex((field, position) => !parseField(parts[position] ?? '', field));
  const field = fields[index];
  if (!field) return null;
  const [name, min, max] = field;
  return `"${parts[index]}" is no ${name}: that field takes numbers from ${min} to ${max}, "*", lists, ranges and steps.`;
}

function parseField(text: string, [, min, max]: Field): number[] | null {
  const values = new Set<number>();
  for (const item of text.split(',')) {
    const match = /^(\*|(\d{1,2})(?:-(\d{1,2}))?)(?:\/(\d{1,2}))?$/.exec(item);
    if (!match) return null;
    const [, all, from, to, every] = match;
    const low = all === '*' ? min : Number(from);
    // "5/10" starts at 5 and continues to the end of the range.
    const high = to === undefined && (all === '*' || every) ? max : Number(to ?? from);
    const step = Number(every ?? 1);
    if (low < min || high > max || low > high || step < 1) return null;
    for (let value = low; value <= high; value += step) values.add(value);
  }
  return [...values].sort((one, other) => one - other);
}

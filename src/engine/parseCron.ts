const ranges = [
  [0, 59],
  [0, 23],
  [1, 31],
  [1, 12],
  [0, 7],
] as const;

/** The values that each of the five fields allows, or null when the expression is not valid. */
export function parseCron(expression: string): number[][] | null {
  const fields = expression.trim().split(/\s+/);
  if (fields.length !== 5) return null;
  const lists = fields.map((field, index) => parseField(field, ranges[index] ?? [0, 0]));
  return lists.every((list) => list !== null) ? lists : null;
}

function parseField(field: string, [min, max]: readonly [number, number]): number[] | null {
  const values = new Set<number>();
  for (const item of field.split(',')) {
    const match = /^(\*|(\d{1,2})(?:-(\d{1,2}))?)(?:\/(\d{1,2}))?$/.exec(item);
    if (!match) return null;
    const [, all, from, to, every] = match;
    const low = all === '*' ? min : Number(from);
    // "5/10" begins with five and goes on.
    const high = to === undefined && (all === '*' || every) ? max : Number(to ?? from);
    const step = Number(every ?? 1);
    if (low < min || high > max || low > high || step < 1) return null;
    for (let value = low; value <= high; value += step) values.add(value);
  }
  return [...values].sort((one, other) => one - other);
}

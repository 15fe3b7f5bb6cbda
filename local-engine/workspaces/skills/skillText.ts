const MAX_DESCRIPTION = 240;

/**
 * Parses a value of the front matter: on one line, in quotes, or folded over the indented lines
 * below.
 */
function parseValue(line: string, below: string[]): string {
  const value = line.replace(/^[^:]*:/, '').trim();
  if (!/^[>|][+-]?$/.test(value)) return value.replace(/^(["'])(.*)\1$/, '$2');
  const end = below.findIndex((next) => !/^\s/.test(next));
  return (end < 0 ? below : below.slice(0, end)).map((next) => next.trim()).join(' ');
}

/** Returns the value of a field in the front matter, or an empty string if it is missing. */
export function readFrontMatter(text: string, field: string): string {
  const lines = text.split(/\r?\n/);
  const index = lines.findIndex((line) => line.toLowerCase().startsWith(`${field}:`));
  return parseValue(lines[index] ?? '', lines.slice(index + 1)).trim();
}

/** Front matter is enclosed in two lines of hyphens. */
export function withoutFrontMatter(text: string): string {
  const lines = text.split(/\r?\n/);
  const end =
    lines[0] === '---' ? lines.findIndex((line, row) => row > 0 && /^---/.test(line)) : -1;
  return lines
    .slice(end + 1)
    .join('\n')
    .trim();
}

/** Returns the description from the front matter, or else the first line of the text. */
export function describeSkill(name: string, text: string): string {
  const ownDescription = readFrontMatter(text, 'description');
  const lines = withoutFrontMatter(text).split('\n');
  const first = lines.find((line) => line.trim() !== '' && !line.startsWith('#'));
  // A description that only repeats the name is useless.
  const description =
    ownDescription && ownDescription !== name ? ownDescription : (first ?? ownDescription);
  return description.trim().slice(0, MAX_DESCRIPTION);
}

const MAX_DESCRIPTION = 240;

/** A value of the head: in one line, in quotes, or folded over the indented lines below it. */
function readValue(line: string, below: string[]): string {
  const value = line.replace(/^[^:]*:/, '').trim();
  if (!/^[>|][+-]?$/.test(value)) return value.replace(/^(["'])(.*)\1$/, '$2');
  const end = below.findIndex((next) => !/^\s/.test(next));
  return (end < 0 ? below : below.slice(0, end)).map((next) => next.trim()).join(' ');
}

/** What the head of a text says about one thing; empty when it says nothing. */
export function readHead(text: string, field: string): string {
  const lines = text.split(/\r?\n/);
  const at = lines.findIndex((line) => line.toLowerCase().startsWith(`${field}:`));
  return readValue(lines[at] ?? '', lines.slice(at + 1)).trim();
}

/** The text without the head, which stands between two lines of hyphens. */
export function withoutHead(text: string): string {
  const lines = text.split(/\r?\n/);
  const end =
    lines[0] === '---' ? lines.findIndex((line, row) => row > 0 && /^---/.test(line)) : -1;
  return lines
    .slice(end + 1)
    .join('\n')
    .trim();
}

/** The line that introduces a skill: the one its head gives, else the first sentence. */
export function describeSkill(name: string, text: string): string {
  const given = readHead(text, 'description');
  const lines = withoutHead(text).split('\n');
  const first = lines.find((line) => line.trim() !== '' && !line.startsWith('#'));
  // A name said twice describes nothing.
  const description = given && given !== name ? given : (first ?? given);
  return description.trim().slice(0, MAX_DESCRIPTION);
}

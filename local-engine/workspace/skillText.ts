const MAX_DESCRIPTION = 240;

/** A value of the head: in one line, in quotes, or folded over the indented lines below it. */
function readValue(line: string, below: string[]): string {
  const value = line.replace(/^[^:]*:/, '').trim();
  if (!/^[>|][+-]?$/.test(value)) return value.replace(/^(["'])(.*)\1$/, '$2');
  const end = below.findIndex((next) => !/^\s/.test(next));
  return (end < 0 ? below : below.slice(0, end)).map((next) => next.trim()).join(' ');
}

/** The line that introduces a skill: the one its head gives, else the first sentence. */
export function describeSkill(name: string, text: string): string {
  const lines = text.split(/\r?\n/);
  const at = lines.findIndex((line) => /^description:/i.test(line));
  const given = readValue(lines[at] ?? '', lines.slice(at + 1)).trim();
  const end =
    lines[0] === '---' ? lines.findIndex((line, row) => row > 0 && /^---/.test(line)) : -1;
  const first = lines.slice(end + 1).find((line) => line.trim() !== '' && !line.startsWith('#'));
  // A name said twice describes nothing.
  const description = given && given !== name ? given : (first ?? given);
  return description.trim().slice(0, MAX_DESCRIPTION);
}

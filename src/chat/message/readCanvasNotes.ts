/** What an app in the canvas has put into a message for the bot: a heading, and its data in a fence. */
const note =
  /^(🧩 .+|\[(?:Canvas context|Контекст Canvas) «.*»\])\n(`{3,})(?:json|text)\n([\s\S]*?)\n\2$/gmu;

const plain = (text: string) => text.replace(/[\\`*_~[\]<>#$|&]/g, '\\$&');

function say(value: unknown): string {
  if (Array.isArray(value)) return value.map(say).join(', ') || '–';
  if (typeof value === 'object' && value !== null) return sayEach(value).join(', ') || '–';
  if (typeof value === 'boolean') return value ? '✓' : '–';
  return plain(String(value ?? '–'));
}

const sayEach = (value: object): string[] =>
  Array.isArray(value)
    ? value.map(say)
    : Object.entries(value).map(([name, part]) => `${plain(name)}: ${say(part)}`);

function sayData(data: string): string {
  try {
    const value: unknown = JSON.parse(data);
    if (typeof value !== 'object' || value === null) return say(value);
    return sayEach(value)
      .map((line) => `- ${line}`)
      .join('\n');
  } catch {
    return plain(data);
  }
}

/** Lets a person read what the bot gets as data. */
export const readCanvasNotes = (text: string): string =>
  text.replace(
    note,
    (_, heading: string, _fence, data: string) => `${heading}\n\n${sayData(data)}`,
  );

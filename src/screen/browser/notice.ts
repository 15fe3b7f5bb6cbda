const formerName = /\b(?:(?:open\s*)?kova\s*bot|open\s*kova)\b/gi;
const address = /https?:\/\/\S*/gi;
// biome-ignore lint/suspicious/noControlCharactersInRegex: a sentence holds none of them
const control = /[\u0000-\u001f\u007f]/g;

/** A sentence of the engine as people may read it: without addresses, which may hold secrets. */
export function cleanNotice(value: unknown): string {
  if (typeof value !== 'string') return '';
  const text = value.slice(0, 300).replace(formerName, 'Tolva').replace(address, '…');
  return text.replace(control, ' ').trim();
}

import { readXml } from './xml';

/**
 * Returns the text of a part of a Word file, with one line for each paragraph and each table row.
 */
export function readWordDocument(xml: string): string {
  const lines: string[] = [];
  let line = '';
  const endLine = () => {
    lines.push(line.trimEnd());
    line = '';
  };
  /**
   * Nesting depth in table cells (`tc`), text runs (`r`) and `Fallback` elements, which repeat
   * content for older programs.
   */
  const depth = new Map([
    ['tc', 0],
    ['r', 0],
    ['Fallback', 0],
  ]);
  const isIn = (name: string) => (depth.get(name) ?? 0) > 0;
  let isText = false;
  for (const { name, isEnd, text } of readXml(xml)) {
    const known = depth.get(name);
    if (known !== undefined) depth.set(name, known + (isEnd ? -1 : 1));
    if (isIn('Fallback')) continue;
    if (name === 't') isText = !isEnd;
    else if (isText) line += text;
    else if (name === 'p' && isEnd) {
      if (isIn('tc')) line += ' ';
      else endLine();
    } else if (name === 'tc' && isEnd) line = `${line.trimEnd()} | `;
    else if (name === 'tr' && isEnd) {
      line = line.slice(0, -' | '.length);
      endLine();
    } else if (isEnd) continue;
    else if (name === 'numPr') line += '- ';
    else if (isIn('r') && name === 'tab') line += '\t';
    else if (isIn('r') && name === 'br') line += '\n';
  }
  return lines
    .join('\n')
    .replace(/\n{3,}/g, '\n\n')
    .trim();
}

import { setImmediate as giveWay } from 'node:timers/promises';
import { attributeOf, readXml } from './xml';

/** What the cells of all sheets refer to. */
export interface Book {
  /** The texts of cells, each of which stands in the file only once. */
  texts: string[];
  /** Whether a style shows a number as a moment. */
  isMoment: boolean[];
  /** Days are counted from 1904 on, as on old Macs. */
  isFrom1904: boolean;
}

/** No program that makes sheets writes longer ones. */
const LONGEST = { cell: 32_767, format: 255 };

export function readTexts(xml: string): string[] {
  const texts: string[] = [];
  let [isText, isSpoken] = [false, false];
  for (const { name, isEnd, text } of readXml(xml)) {
    if (name === 'si' && !isEnd) texts.push('');
    else if (name === 't') isText = !isEnd;
    // How to pronounce a word stands beside it.
    else if (name === 'rPh') isSpoken = !isEnd;
    else if (isText && !isSpoken) texts.push((texts.pop() + text).slice(0, LONGEST.cell));
  }
  return texts;
}

/** The formats for days and times that every program knows. */
const isKnownMoment = (id: number): boolean =>
  (id >= 14 && id <= 22) || (id >= 27 && id <= 36) || (id >= 50 && id <= 58);

/** Letters in quotes, behind a backslash and in brackets are no part of a day. */
const showsMoment = (format: string): boolean =>
  format.length <= LONGEST.format &&
  !/\[[hms]+\]/i.test(format) &&
  /[dmyhs]/i.test(format.replace(/"[^"]*"|\\.|\[[^\]]*\]|[_*]./g, ''));

export function readStyles(xml: string): boolean[] {
  const own = new Map<string, boolean>();
  const isMoment: boolean[] = [];
  let isOfCells = false;
  for (const part of readXml(xml)) {
    const { name, isEnd } = part;
    const id = attributeOf(part, 'numFmtId') ?? '';
    if (name === 'numFmt') own.set(id, showsMoment(attributeOf(part, 'formatCode') ?? ''));
    else if (name === 'cellXfs') isOfCells = !isEnd;
    else if (name === 'xf' && !isEnd && isOfCells) {
      isMoment.push(own.get(id) ?? isKnownMoment(Number(id)));
    }
  }
  return isMoment;
}

const DAY = 24 * 60 * 60 * 1000;
/** How many days lie between the first one that sheets know and the first one of computers. */
const DAYS_BEFORE_1970 = { from1900: 25_569, from1904: 24_107 };

function momentIn(days: number, { isFrom1904 }: Book): string {
  const before = DAYS_BEFORE_1970[isFrom1904 ? 'from1904' : 'from1900'];
  const moment = new Date(Math.round(((days - before) * DAY) / 1000) * 1000);
  if (Number.isNaN(moment.getTime())) return String(days);
  const [day = '', time = ''] = moment.toISOString().split(/[T.]/);
  if (days < 1) return time;
  return time === '00:00:00' ? day : `${day} ${time}`;
}

interface Cell {
  type: string | undefined;
  style: number;
  value: string;
}

function readCell({ type, style, value }: Cell, book: Book): string {
  if (type === 's') return book.texts[Number(value)] ?? '';
  if (type === 'b') return value === '1' ? 'TRUE' : 'FALSE';
  const number = Number(value);
  if ((type && type !== 'n') || value.trim() === '' || Number.isNaN(number)) return value;
  // Sheets keep more digits than they count with.
  return book.isMoment[style] ? momentIn(number, book) : String(Number(number.toPrecision(15)));
}

/** Which column a name such as "AB12" means, counted from 0. */
const columnOf = (name: string): number =>
  [...name.replace(/\d/g, '')].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0) - 1;

/** So many empty cells stand before a full one at most. */
const WIDEST_GAP = 50;

/** After so many rows others get their turn. */
const AT_ONCE = 1000;

/** A sheet as text: a line for each row that holds something, its cells between bars. */
export async function readSheet(xml: string, book: Book): Promise<string> {
  const rows: string[] = [];
  let row: string[] = [];
  let cell: Cell | null = null;
  let isValue = false;
  for (const part of readXml(xml)) {
    const { name, isEnd, text } = part;
    if (name === 'c' && !isEnd) {
      const column = columnOf(attributeOf(part, 'r') ?? '');
      const gap = Math.min(column - row.length, WIDEST_GAP);
      for (let left = gap; left > 0; left -= 1) row.push('');
      cell = { type: attributeOf(part, 't'), style: Number(attributeOf(part, 's')), value: '' };
    } else if (name === 'c' && cell) {
      row.push(readCell(cell, book).replace(/\s+/g, ' ').trim());
      cell = null;
    } else if (name === 'v' || name === 't') isValue = !isEnd;
    else if (name === 'row' && isEnd) {
      const last = row.findLastIndex((one) => one !== '');
      if (last >= 0) rows.push(row.slice(0, last + 1).join(' | '));
      row = [];
      if (rows.length % AT_ONCE === 0) await giveWay();
    } else if (isValue && cell) cell.value += text;
  }
  return rows.join('\n');
}

import { createPacer } from '../../../base/letOthersPass';
import { getAttribute, readXml } from './xml';

/** Data of the workbook to which the cells of all sheets refer. */
export interface Workbook {
  /** The texts of all cells. A cell contains only the index of its text. */
  sharedStrings: string[];
  /** Whether a cell style shows a number as a date or time, by the index of the style. */
  isDate: boolean[];
  /** Files of old Macs count days from 1904 instead of 1900. */
  isFrom1904: boolean;
}

/** In characters. These are the limits of Excel itself. */
const MAX_LENGTH = { cell: 32_767, format: 255 };

export function readSharedStrings(xml: string): string[] {
  const texts: string[] = [];
  let [isText, isPhonetic] = [false, false];
  for (const { name, isEnd, text } of readXml(xml)) {
    if (name === 'si' && !isEnd) texts.push('');
    else if (name === 't') isText = !isEnd;
    // `rPh` elements contain the pronunciation of a text.
    else if (name === 'rPh') isPhonetic = !isEnd;
    else if (isText && !isPhonetic) texts.push((texts.pop() + text).slice(0, MAX_LENGTH.cell));
  }
  return texts;
}

/** The built-in formats for dates and times have fixed ids. */
const isBuiltInDateFormat = (id: number): boolean =>
  (id >= 14 && id <= 22) || (id >= 27 && id <= 36) || (id >= 50 && id <= 58);

/** Letters in quotes, in brackets and after a backslash are not parts of a date. */
const isDateFormat = (format: string): boolean =>
  format.length <= MAX_LENGTH.format &&
  !/\[[hms]+\]/i.test(format) &&
  /[dmyhs]/i.test(format.replace(/"[^"]*"|\\.|\[[^\]]*\]|[_*]./g, ''));

export function readStyles(xml: string): boolean[] {
  const customFormats = new Map<string, boolean>();
  const isDate: boolean[] = [];
  let isCellStyle = false;
  for (const part of readXml(xml)) {
    const { name, isEnd } = part;
    const id = getAttribute(part, 'numFmtId') ?? '';
    if (name === 'numFmt')
      customFormats.set(id, isDateFormat(getAttribute(part, 'formatCode') ?? ''));
    else if (name === 'cellXfs') isCellStyle = !isEnd;
    else if (name === 'xf' && !isEnd && isCellStyle) {
      isDate.push(customFormats.get(id) ?? isBuiltInDateFormat(Number(id)));
    }
  }
  return isDate;
}

const DAY = 24 * 60 * 60 * 1000;
/** Days from the start of each calendar to 1 January 1970. */
const DAYS_BEFORE_1970 = { from1900: 25_569, from1904: 24_107 };

function formatDate(days: number, { isFrom1904 }: Workbook): string {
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

function readCell({ type, style, value }: Cell, book: Workbook): string {
  if (type === 's') return book.sharedStrings[Number(value)] ?? '';
  if (type === 'b') return value === '1' ? 'TRUE' : 'FALSE';
  const number = Number(value);
  if ((type && type !== 'n') || value.trim() === '' || Number.isNaN(number)) return value;
  // Rounds the number to 15 digits, as spreadsheet programs do. The file can contain more.
  return book.isDate[style] ? formatDate(number, book) : String(Number(number.toPrecision(15)));
}

/** Returns the column of a cell reference such as "AB12", counted from 0. */
const parseColumn = (name: string): number =>
  [...name.replace(/\d/g, '')].reduce((sum, letter) => sum * 26 + letter.charCodeAt(0) - 64, 0) - 1;

/** The maximum number of empty cells that are written before a filled one. */
const MAX_EMPTY_CELLS = 50;

/** Returns the sheet as text: a line for each row that is not empty, with `|` between the cells. */
export async function readSheet(xml: string, book: Workbook): Promise<string> {
  const rows: string[] = [];
  let row: string[] = [];
  let cell: Cell | null = null;
  let isValue = false;
  const pace = createPacer();
  for (const part of readXml(xml)) {
    const { name, isEnd, text } = part;
    if (name === 'c' && !isEnd) {
      const column = parseColumn(getAttribute(part, 'r') ?? '');
      const gap = Math.min(column - row.length, MAX_EMPTY_CELLS);
      for (let left = gap; left > 0; left -= 1) row.push('');
      cell = { type: getAttribute(part, 't'), style: Number(getAttribute(part, 's')), value: '' };
    } else if (name === 'c' && cell) {
      row.push(readCell(cell, book).replace(/\s+/g, ' ').trim());
      cell = null;
    } else if (name === 'v' || name === 't') isValue = !isEnd;
    else if (name === 'row' && isEnd) {
      const last = row.findLastIndex((one) => one !== '');
      if (last >= 0) rows.push(row.slice(0, last + 1).join(' | '));
      row = [];
      await pace();
    } else if (isValue && cell) cell.value += text;
  }
  return rows.join('\n');
}

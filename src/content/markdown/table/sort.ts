import type { SortState } from './sortState';

const currency = '[€$£¥₽₹]|eur|usd|gbp';
const numberPattern = new RegExp(
  `^([-+−]?) *(?:${currency})? *([-+−]?) *(\\d[\\d .,']*?) *([kmbкмб]?) *(?:%|${currency}|руб\\.?)?$`,
  'i',
);
const magnitudes: Record<string, number> = { k: 1e3, к: 1e3, m: 1e6, м: 1e6, b: 1e9, б: 1e9 };

/** Parses digits with English or Russian separators. */
function parseDigits(text: string): number {
  const digits = text.replace(/[ ']/g, '');
  const comma = digits.lastIndexOf(',');
  const dot = digits.lastIndexOf('.');
  if (comma >= 0 && dot >= 0) {
    return comma > dot
      ? Number(digits.replaceAll('.', '').replace(',', '.'))
      : Number(digits.replaceAll(',', ''));
  }
  if (comma >= 0) {
    const isGrouped = /^\d{1,3}(?:,\d{3})+$/.test(digits);
    return Number(isGrouped ? digits.replaceAll(',', '') : digits.replace(',', '.'));
  }
  return Number(dot === digits.indexOf('.') ? digits : digits.replaceAll('.', ''));
}

/** Parses the number in a cell, such as an amount of money, a percentage or "1.5k". */
export function parseSortNumber(cell: string): number | undefined {
  const text = cell
    // Long runs of spaces would make the number pattern very slow.
    .replace(/[ \u00a0\u202f\u2009]+/g, ' ')
    .trim()
    .replace(/^\(/, '-')
    .replace(/\)$/, '');
  const [found, sign = '', secondSign = '', digits = '', magnitude = ''] =
    numberPattern.exec(text) ?? [];
  if (!found) return undefined;
  const value = parseDigits(digits) * (magnitudes[magnitude.toLowerCase()] ?? 1);
  if (!Number.isFinite(value)) return undefined;
  return /[-−]/.test(sign + secondSign) ? -value : value;
}

const collator = new Intl.Collator(undefined, { numeric: true, sensitivity: 'base' });

/** Sorts numbers before text, and text alphabetically. */
export function compareSortCells(a: string, b: string): number {
  const first = parseSortNumber(a);
  const second = parseSortNumber(b);
  if (first !== undefined && second !== undefined) return first - second;
  if (first !== undefined) return -1;
  if (second !== undefined) return 1;
  const isBlank = (cell: string) => /^—?$/.test(cell.trim());
  return Number(isBlank(a)) - Number(isBlank(b)) || collator.compare(a, b);
}

const isEmptyLike = (cell: string) => /^(?:[—–-]*|n\/a)$/i.test(cell.trim());

/** Returns the row indexes in sorted order. Empty cells come last in both directions. */
export function sortRowOrder(
  cells: readonly string[][],
  col: number,
  dir: SortState['dir'],
): number[] {
  const order = cells.map((_, row) => row);
  if (!dir || col < 0) return order;
  const getCell = (row: number) => cells[row]?.[col] ?? '';
  return order.sort((a, b) => {
    const first = getCell(a);
    const second = getCell(b);
    const emptiness = Number(isEmptyLike(first)) - Number(isEmptyLike(second));
    if (emptiness) return emptiness;
    const difference = compareSortCells(first, second);
    return (dir === 'asc' ? difference : -difference) || a - b;
  });
}

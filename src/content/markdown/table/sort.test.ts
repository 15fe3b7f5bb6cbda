/*
 * Covers how table cells are read as numbers, how rows are ordered and how clicks on a column
 * change the sort state.
 */
import { describe, expect, it } from 'vitest';
import { parseSortNumber, sortRowOrder } from './sort';
import { nextSortState, unsorted } from './sortState';

// A single comma before three digits groups thousands, but a single dot is a decimal point:
// "1,234" is 1234 and "1.234" is 1.234. "1,2,3" fits neither reading and stays text.
it.each([
  ['(300)', -300],
  ['€950', 950],
  ['$1,200', 1200],
  ['- $ 5', -5],
  ['$-5', -5],
  ['1.5k', 1500],
  ['12\u00a0345,67 ₽', 12345.67],
  ['300 руб.', 300],
  ['1.234.567', 1234567],
  ['1,234', 1234],
  ['1.234', 1.234],
  ['1,234.5', 1234.5],
  ['1,5', 1.5],
  ['5 m', 5_000_000],
  ['50%', 50],
  ['−7', -7],
  ['1,2,3', undefined],
  ['n/a', undefined],
  ['2 rooms', undefined],
  ['', undefined],
])('parses the cell %j as the number %s for sorting', (cell, value) => {
  expect(parseSortNumber(cell)).toBe(value);
});

describe('sorting rows', () => {
  // sortRowOrder returns row indexes, which are mapped back to cells to keep the expectations
  // readable.
  const sort = (cells: string[], dir: 'asc' | 'desc') =>
    sortRowOrder(
      cells.map((cell) => [cell]),
      0,
      dir,
    ).map((row) => cells[row]);

  it('keeps empty cells last in both directions', () => {
    const cells = ['—', '1.5k', 'n/a', '(300)', '€950'];
    expect(sort(cells, 'asc')).toEqual(['(300)', '€950', '1.5k', 'n/a', '—']);
    // Both "—" and "n/a" count as empty and stay last, but their order among themselves is
    // reversed with the direction.
    expect(sort(cells, 'desc')).toEqual(['1.5k', '€950', '(300)', '—', 'n/a']);
  });

  it('sorts numbers before text, and numbers within text by value', () => {
    // Accents and case are ignored, so "Émile" comes before "eve" because m precedes v.
    expect(sort(['room 10', 'Émile', 'room 9', '7', 'eve'], 'asc')).toEqual([
      '7',
      'Émile',
      'eve',
      'room 9',
      'room 10',
    ]);
  });

  it('returns to the original order on the third click', () => {
    const first = nextSortState(unsorted, 1);
    const second = nextSortState(first, 1);
    expect([first, second]).toEqual([
      { col: 1, dir: 'asc' },
      { col: 1, dir: 'desc' },
    ]);
    expect(nextSortState(second, 1)).toEqual(unsorted);
    // Another column starts again with ascending order, whatever the previous direction was.
    expect(nextSortState(second, 0)).toEqual({ col: 0, dir: 'asc' });
  });
});

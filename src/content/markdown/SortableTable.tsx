import { type ReactNode, Suspense, startTransition, useEffect, useState } from 'react';
import { loadWithRetry } from '../../engine/loading/loadWithRetry';
import { useI18n } from '../../i18n/I18nProvider';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { sorting } from './table/sorting';
import { nextSortState, type SortState, unsorted } from './table/sortState';
import './SortableTable.css';

const TableActions = lazyNamed(() => import('./table/TableActions'), 'TableActions');

export interface TableCell {
  /** What the cell shows. */
  content: ReactNode;
  /** The same as plain text, with a line feed for each line break. */
  text: string;
}

export interface SortableTableProps {
  head: TableCell[];
  rows: TableCell[][];
  /** One entry for each column. */
  align: ('left' | 'right' | 'center' | null | undefined)[];
}

/** So many cells are drawn at once; a longer table doubles until it is complete. */
const cellsAtOnce = 1500;

/** A column of sentences would become as narrow as its longest word where there is little room. */
const longText = 40;
const leastTextWidth = 190;
/** With more columns a table is wider than a phone anyway, and then short texts need no third line. */
const mostNarrowColumns = 3;
/** In letters: a longer name would leave a phone no room for what it names. */
const longestName = 16;

function leastWidth(longest: number, columns: number): number | string | undefined {
  if (longest > longText) return leastTextWidth;
  // Half of the text, what the longest word may add, and the room at its sides.
  return columns > mostNarrowColumns && longest > longestName / 2
    ? `${Math.ceil(longest / 2) + 5}ch`
    : undefined;
}

const noCell: TableCell = { content: null, text: '' };
const textsOf = (cells: TableCell[]) => cells.map(({ text }) => text);

const ariaSort = { asc: 'ascending', desc: 'descending' } as const;
/** What the next click does. */
const sortNames = {
  none: 'Сортировка: по возрастанию',
  asc: 'Сортировка: по убыванию',
  desc: 'Сортировка: исходный порядок',
};

export function SortableTable({ head, rows, align }: SortableTableProps) {
  const { t } = useI18n();
  const [sort, setSort] = useState<SortState>(unsorted);

  // A row may be written with fewer cells than the table has columns, or with more.
  const fullRows = rows.map((row) => head.map((_, column) => row[column] ?? noCell));
  const longest = head.map((_, column) =>
    fullRows.reduce((most, row) => Math.max(most, row[column]?.text.length ?? 0), 0),
  );
  const styles = longest.map((letters, column) => {
    // An amount is read in one piece.
    const isAmount = align[column] === 'right' && letters <= 16;
    return {
      textAlign: align[column] ?? undefined,
      whiteSpace: isAmount ? ('nowrap' as const) : undefined,
      minWidth: isAmount ? undefined : leastWidth(letters, head.length),
    };
  });
  const isNamed = (longest[0] ?? 0) <= longestName;
  const order =
    sorting.ifLoaded()?.sortRowOrder(fullRows.map(textsOf), sort.col, sort.dir) ??
    fullRows.map((_, row) => row);
  const sortBy = (column: number) => {
    const next = () => setSort(nextSortState(sort, column));
    if (sorting.ifLoaded()) next();
    else void loadWithRetry(sorting.load).then(next);
  };
  const shownTable = () => ({
    head: textsOf(head),
    rows: order.map((row) => textsOf(fullRows[row] ?? [])),
  });

  const [drawnCells, setDrawnCells] = useState(cellsAtOnce);
  const drawn = order.slice(0, Math.ceil(drawnCells / head.length));
  const isCut = drawn.length < order.length;
  useEffect(() => {
    if (isCut) startTransition(() => setDrawnCells(drawnCells * 2));
  }, [isCut, drawnCells]);

  return (
    <div className="md-table-seq59" data-md-table-seq59>
      <section
        className="md-table-seq59__scroll"
        aria-label={t('Таблица')}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: a wide table scrolls, which the keyboard must reach
        tabIndex={0}
      >
        <table
          className={isNamed ? 'has-names' : undefined}
          data-sorted-seq62={sort.dir ? `${sort.col}:${sort.dir}` : 'none'}
        >
          <thead>
            <tr>
              {head.map(({ content }, column) => {
                const dir = (sort.col === column && sort.dir) || 'none';
                return (
                  <th
                    // biome-ignore lint/suspicious/noArrayIndexKey: a column is its place
                    key={column}
                    style={styles[column]}
                    aria-sort={dir === 'none' ? 'none' : ariaSort[dir]}
                    data-sort-seq62={dir}
                  >
                    <button
                      type="button"
                      className="md-sort-seq62"
                      data-sort-btn-seq62={column}
                      data-sort-dir-seq62={dir}
                      title={t(sortNames[dir])}
                      onClick={() => sortBy(column)}
                    >
                      {content}
                    </button>
                  </th>
                );
              })}
            </tr>
          </thead>
          <tbody>
            {drawn.map((row) => (
              <tr key={row}>
                {fullRows[row]?.map(({ content }, column) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: a column is its place
                  <td key={column} style={styles[column]}>
                    {content}
                  </td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </section>
      <Suspense fallback={<div className="md-table-seq59__actions" />}>
        <TableActions table={shownTable} />
      </Suspense>
    </div>
  );
}

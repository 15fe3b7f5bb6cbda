import { type ReactNode, Suspense, startTransition, useEffect, useState } from 'react';
import { loadOnce } from '../../engine/loading/loadOnce';
import { loadWithRetry } from '../../engine/loading/loadWithRetry';
import { useI18n } from '../../i18n/I18nProvider';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { nextSortState, type SortState, unsorted } from './table/sortState';
import './SortableTable.css';

/** Loaded on demand, because few tables are ever sorted. */
export const lazySort = loadOnce(() => import('./table/sort'));

const TableActions = lazyNamed(() => import('./table/TableActions'), 'TableActions');

export interface TableCell {
  /** The rendered content. */
  content: ReactNode;
  /** The content as plain text, with a newline for each line break. */
  text: string;
}

export interface SortableTableProps {
  head: TableCell[];
  rows: TableCell[][];
  /** The alignment of each column. */
  align: ('left' | 'right' | 'center' | null | undefined)[];
}

/**
 * The number of cells in the first render. It is doubled in each further one until the table is
 * complete.
 */
const initialCellCount = 1500;

/**
 * Columns with texts longer than this get a minimum width in pixels. In narrow windows they would
 * otherwise shrink to their longest word.
 */
const minLongTextLength = 40;
const minTextColumnWidth = 190;
/**
 * Tables with more columns do not fit on a phone and scroll anyway, so their columns can be wide
 * enough for short texts.
 */
const maxFittingColumns = 3;
/**
 * The first column is sticky only up to this number of characters. A wider one would leave no
 * space for the others on a phone.
 */
const maxStickyTextLength = 16;

function getMinColumnWidth(textLength: number, columns: number): number | string | undefined {
  if (textLength > minLongTextLength) return minTextColumnWidth;
  // Wide enough for the text in two lines, plus space for its longest word and the padding.
  return columns > maxFittingColumns && textLength > maxStickyTextLength / 2
    ? `${Math.ceil(textLength / 2) + 5}ch`
    : undefined;
}

const emptyCell: TableCell = { content: null, text: '' };
const getTexts = (cells: TableCell[]) => cells.map(({ text }) => text);

const ariaSort = { asc: 'ascending', desc: 'descending' } as const;
/** The label of a sort button describes what the next click does. */
const sortLabels = {
  none: 'Сортировка: по возрастанию',
  asc: 'Сортировка: по убыванию',
  desc: 'Сортировка: исходный порядок',
};

export function SortableTable({ head, rows, align }: SortableTableProps) {
  const { t } = useI18n();
  const [sort, setSort] = useState<SortState>(unsorted);

  // Markdown rows may have fewer or more cells than the header.
  const fullRows = rows.map((row) => head.map((_, column) => row[column] ?? emptyCell));
  const maxTextLengths = head.map((_, column) =>
    fullRows.reduce((most, row) => Math.max(most, row[column]?.text.length ?? 0), 0),
  );
  const styles = maxTextLengths.map((letters, column) => {
    // Amounts of money must not wrap.
    const isAmount = align[column] === 'right' && letters <= 16;
    return {
      textAlign: align[column] ?? undefined,
      whiteSpace: isAmount ? ('nowrap' as const) : undefined,
      minWidth: isAmount ? undefined : getMinColumnWidth(letters, head.length),
    };
  });
  const hasStickyColumn = (maxTextLengths[0] ?? 0) <= maxStickyTextLength;
  const order =
    lazySort.ifLoaded()?.sortRowOrder(fullRows.map(getTexts), sort.col, sort.dir) ??
    fullRows.map((_, row) => row);
  const sortBy = (column: number) => {
    const next = () => setSort(nextSortState(sort, column));
    if (lazySort.ifLoaded()) next();
    else void loadWithRetry(lazySort.load).then(next);
  };
  const getSortedTable = () => ({
    head: getTexts(head),
    rows: order.map((row) => getTexts(fullRows[row] ?? [])),
  });

  const [renderedCellCount, setRenderedCellCount] = useState(initialCellCount);
  const renderedRows = order.slice(0, Math.ceil(renderedCellCount / head.length));
  const isTruncated = renderedRows.length < order.length;
  useEffect(() => {
    if (isTruncated) startTransition(() => setRenderedCellCount(renderedCellCount * 2));
  }, [isTruncated, renderedCellCount]);

  return (
    <div className="md-table-seq59" data-md-table-seq59>
      <section
        className="md-table-seq59__scroll"
        aria-label={t('Таблица')}
        // biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling table must be reachable by keyboard
        tabIndex={0}
      >
        <table
          className={hasStickyColumn ? 'has-names' : undefined}
          data-sorted-seq62={sort.dir ? `${sort.col}:${sort.dir}` : 'none'}
        >
          <thead>
            <tr>
              {head.map(({ content }, column) => {
                const dir = (sort.col === column && sort.dir) || 'none';
                return (
                  <th
                    // biome-ignore lint/suspicious/noArrayIndexKey: columns are identified by their position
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
                      title={t(sortLabels[dir])}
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
            {renderedRows.map((row) => (
              <tr key={row}>
                {fullRows[row]?.map(({ content }, column) => (
                  // biome-ignore lint/suspicious/noArrayIndexKey: columns are identified by their position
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
        <TableActions table={getSortedTable} />
      </Suspense>
    </div>
  );
}

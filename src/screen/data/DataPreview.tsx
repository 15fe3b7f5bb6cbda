/*
 * Shows the loaded page of a table or saved result and lets the user page through it or export it.
 * All state lives in the `BotData` object passed down: buttons call its `open` and `exportAll`,
 * and the new `page`, `busy` and `note` come back through props. CSV and JSON are built here from
 * the rows in memory, whereas the Parquet export is handed to `exportAll`.
 */
import { saveBlob } from '../../content/saveFile';
import type { BotDataPage } from '../../engine/endpoints/botData';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { Spinner } from '../../shell/kit/Spinner';
import { formatCell, safeExportFileName, tableToCsv, tableToJson } from './exportTable';
import { type BotData, DATA_PAGE_ROWS, type DataItem } from './useBotData';

/**
 * Each `write` takes a whole page, and `name` serves as React key, button text and file extension
 * alike, so it must be unique.
 */
const exportFormats = [
  { name: 'csv', type: 'text/csv;charset=utf-8', write: tableToCsv },
  { name: 'json', type: 'application/json', write: tableToJson },
];

interface DataPreviewProps {
  data: BotData;
  item: DataItem;
}

/** One page of the open table, with export buttons. */
export function DataPreview({ data, item: { title } }: DataPreviewProps) {
  const { t } = useI18n();
  // The range in the header counts from 1: offset 100 with 20 rows of 120 reads 101–120. An empty
  // result reads 0–0, which is why the start is not simply offset plus one.
  const { page, busy } = data;
  // Only loading a page swaps the table for the spinner. During an export `busy` is 'export', and
  // the rows stay visible.
  const isLoading = busy === 'page';
  return (
    <section className="data-r12-preview" aria-busy={isLoading}>
      <header className="data-r12-head">
        <strong title={title}>{title}</strong>
        {page && (
          <Pill>
            {t('{value0}–{value1} из {value2}', {
              value0: page.rowCount === 0 ? 0 : page.offset + 1,
              value1: Math.min(page.offset + page.rows.length, page.rowCount),
              value2: page.rowCount,
            })}
          </Pill>
        )}
      </header>
      {isLoading ? <Spinner /> : page && <DataPageView data={data} page={page} title={title} />}
    </section>
  );
}

function DataPageView({ data, page, title }: { data: BotData; page: BotDataPage; title: string }) {
  const { t } = useI18n();
  const { item, offset, busy, note } = data;
  const isBusy = busy !== null;
  // Does nothing without an open item. The lower bound keeps a step back from asking for a
  // negative offset.
  const openPage = (from: number) => item && data.open(item, Math.max(0, from));
  return (
    <>
      <DataTable page={page} />
      <div className="data-r12-actions">
        <Button
          size="sm"
          disabled={isBusy || offset === 0}
          onClick={() => openPage(offset - DATA_PAGE_ROWS)}
        >
          {t('Предыдущая')}
        </Button>
        <Button
          size="sm"
          disabled={isBusy || offset + DATA_PAGE_ROWS >= page.rowCount}
          onClick={() => openPage(offset + DATA_PAGE_ROWS)}
        >
          {t('Следующая')}
        </Button>
        {exportFormats.map(({ name, type, write }) => (
          <Button
            key={name}
            size="sm"
            onClick={() =>
              saveBlob(new Blob([write(page)], { type }), safeExportFileName(title, name))
            }
          >
            {name.toUpperCase()}
          </Button>
        ))}
        <Button
          size="sm"
          data-data-r12b-export-format="parquet"
          title={t(
            'Весь результат в Parquet — файл в папке бота. CSV — только безопасный предпросмотр этой страницы.',
          )}
          disabled={isBusy}
          onClick={data.exportAll}
        >
          {busy === 'export' && <Spinner />}
          {t('Весь результат (Parquet) в папку бота')}
        </Button>
      </div>
      {note && <p role="status">{note}</p>}
    </>
  );
}

/**
 * Rows are plain arrays matched to columns by position, so every field carries its index as
 * `place`. A column counts as numeric if at least one row of this page has a number there. The
 * fallback to undefined makes React omit the attribute, while false would be written out as text.
 */
function DataTable({ page: { columns, rows, offset } }: { page: BotDataPage }) {
  const { t } = useI18n();
  // Column names may repeat, so the keys contain the column index.
  const fields = columns.map((column, index) => ({
    ...column,
    key: `${index} ${column.name}`,
    place: index,
    isNumber: rows.some((row) => typeof row[index] === 'number') || undefined,
  }));
  // The key is the row's position in the whole result: the first row at offset 50 gets key 50, so
  // rows of different pages do not share keys.
  const lines = rows.map((cells, index) => ({ cells, key: offset + index }));
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling table must be reachable by keyboard
    <section className="data-r12-table" tabIndex={0} aria-label={t('Таблица результатов')}>
      <table>
        <thead>
          <tr>
            {fields.map(({ key, name, type, isNumber }) => (
              <th key={key} title={type} data-is-number={isNumber}>
                {name}
              </th>
            ))}
          </tr>
        </thead>
        <tbody>
          {lines.map(({ key: line, cells }) => (
            <tr key={line}>
              {fields.map(({ key, place: index }) => (
                <DataCell key={key} value={cells[index]} />
              ))}
            </tr>
          ))}
        </tbody>
      </table>
    </section>
  );
}

/**
 * Null and undefined get a visible sign, which keeps them apart from an empty string. The text is
 * repeated as the tooltip, and alignment data depends on this cell's own value, not on its column.
 */
function DataCell({ value }: { value: unknown }) {
  const text = value === null || value === undefined ? '∅' : formatCell(value);
  return (
    <td title={text} data-is-number={typeof value === 'number' || undefined}>
      {text}
    </td>
  );
}

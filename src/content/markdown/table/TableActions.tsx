/*
 * Shows the buttons that copy a table, save it as CSV and, for a big one, open it in the canvas.
 * The table is passed as a function and read again at each click, so the output follows the order
 * shown at that moment. It is also called during rendering to check the size, so it must have no
 * side effects. The result of copying selects the icon and label.
 */
import { Check, Copy, Download } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import { StableLabel } from '../../../shell/kit/StableLabel';
import { useTransientValue } from '../../../shell/kit/useTransientValue';
import { isBigTable, type MarkdownTable, tableToMarkdown } from '../../canvas/artifacts';
import { OpenInCanvasButton } from '../../canvas/OpenInCanvasButton';
import { writeClipboardText } from '../../clipboard';
import { downloadText } from '../../code/downloadText';
import { writeRichClipboardSeq59 } from '../copy/writeRichClipboard';
import { csvExportFileName, tableExportCsv, tableExportHtml, tableExportTsv } from './tableExport';

const statusDurationMs = 1600;
/**
 * Russian source texts, which are translated with t only when the button is rendered.
 */
const copyLabels = {
  idle: 'Скопировать таблицу',
  done: 'Скопировано',
  fail: 'Не удалось скопировать',
};

/**
 * Offers the same table as HTML and as tab-separated text. The awaited result decides between the
 * labels for success and failure.
 */
const copyTable = (table: MarkdownTable) =>
  writeRichClipboardSeq59(
    { html: tableExportHtml(table), plain: tableExportTsv(table) },
    writeClipboardText,
  );

/**
 * Marks the CSV file as UTF-8. Without this mark, spreadsheets assume an older encoding and show
 * wrong letters.
 */
const byteOrderMark = '\ufeff';

/**
 * The mark is added only to the file, so copied text never begins with an invisible character.
 */
const saveTable = (table: MarkdownTable) =>
  downloadText(
    csvExportFileName(),
    byteOrderMark + tableExportCsv(table),
    'text/csv;charset=utf-8',
  );

/** The buttons that copy and export a table. `table` returns its rows in the current sort order. */
export function TableActions({ table }: { table: () => MarkdownTable }) {
  const { t } = useI18n();
  const [outcome, showOutcome] = useTransientValue<'done' | 'fail'>(statusDurationMs);
  // No outcome, before the first copy or after the last one has expired, means idle.
  const status = outcome ?? 'idle';
  return (
    <div className="md-table-seq59__actions">
      <button
        type="button"
        className="md-table-seq59__btn"
        title={t('Скопировать таблицу')}
        data-table-copy-seq59={status}
        onClick={async () => showOutcome((await copyTable(table())) ? 'done' : 'fail')}
      >
        {status === 'done' ? <Check size={14} /> : <Copy size={14} />}
        <StableLabel labels={[t(copyLabels.idle), t(copyLabels.done)]}>
          {t(copyLabels[status])}
        </StableLabel>
      </button>
      <button
        type="button"
        className="md-table-seq59__btn"
        title={t('Скачать CSV')}
        data-table-csv-seq59
        onClick={() => saveTable(table())}
      >
        <Download size={14} />
        {'CSV'}
      </button>
      {isBigTable(table()) && (
        <OpenInCanvasButton kind="table" code={() => tableToMarkdown(table())} />
      )}
    </div>
  );
}

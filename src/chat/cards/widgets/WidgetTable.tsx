/*
 * Draws a table from the columns and rows that `readTable` has prepared. Each row has its cells in
 * the order of the columns, so a cell is found by the index of its column. A table without rows
 * keeps its header and gets a note below it.
 */
import { useI18n } from '../../../i18n/I18nProvider';
import type { WidgetPartProps } from './WidgetNodeView';
import { readTable } from './widgetData';
import { firstText } from './widgetProps';

export function WidgetTable({ node }: WidgetPartProps) {
  const { t } = useI18n();
  // The cells are already strings: a 0 arrives as `'0'` and is shown, while a missing value
  // arrives as `''` and becomes a dash.
  const { columns, rows } = readTable(node);
  const name = firstText(node, 'label', 'title') || t('Таблица');
  return (
    <>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a scrolling table must be reachable by keyboard */}
      <section className="widget-table" aria-label={name} tabIndex={0}>
        <table>
          <caption>{name}</caption>
          <thead>
            <tr>
              {columns.map(({ key, label }) => (
                <th key={key} scope="col">
                  {label}
                </th>
              ))}
            </tr>
          </thead>
          <tbody>
            {rows.map((cells, row) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: rows are identified by their position
              <tr key={row}>
                {columns.map(({ key }, column) => (
                  <td key={key}>{cells[column] || '—'}</td>
                ))}
              </tr>
            ))}
          </tbody>
        </table>
      </section>
      {rows.length === 0 && <p className="widget-note">{t('Нет данных')}</p>}
    </>
  );
}

/*
 * Turns the loosely typed properties of a node into chart bars and table cells that can be drawn
 * directly. Missing or unusable values become 0, an empty text or a position number, so one bad
 * row does not spoil the rest. Both readers limit the number of rows.
 */
import { asRecord, isRecord } from '../../../engine/records/coerce';
import type { WidgetNode } from '../../../engine/records/types';
import { scalarText, widgetListProp, widgetObjectProp, widgetTextProp } from './widgetProps';

const MAX_ROWS = 100;
const MAX_COLUMNS = 12;

export interface ChartBar {
  category: string;
  value: number;
  /** In percent of the chart's height. */
  height: number;
}

export function readChart(node: WidgetNode): ChartBar[] {
  const rows = widgetListProp(node, 'data').slice(0, MAX_ROWS).map(asRecord);
  // `xAxis` may be the key itself or an object that holds it as `dataKey`.
  const categoryKey =
    widgetTextProp(node, 'xAxis') || scalarText(widgetObjectProp(node, 'xAxis').dataKey) || 'name';
  const series = asRecord(widgetListProp(node, 'series')[0]);
  const valueKey = scalarText(series.dataKey) || widgetTextProp(node, 'dataKey') || 'value';

  const values = rows.map((row) => {
    // A missing value gives `Number('')`, which is 0; a text such as `'abc'` gives NaN and is
    // replaced below.
    const value = Number(scalarText(row[valueKey]));
    return Number.isFinite(value) ? value : 0;
  });
  // The lower bound of 1 prevents a division by zero when every value is 0. It also means that a
  // largest value of 0.5 fills only half the height.
  const largest = Math.max(1, ...values.map(Math.abs));
  return rows.map((row, index) => {
    const value = values[index] ?? 0;
    return {
      category: scalarText(row[categoryKey]) || String(index + 1),
      value,
      height: Math.max(3, (Math.abs(value) / largest) * 100),
    };
  });
}

export interface TableColumn {
  key: string;
  label: string;
}

export interface WidgetTableData {
  columns: TableColumn[];
  rows: string[][];
}

function readColumn(column: unknown): TableColumn {
  // A plain column such as `'x'` is both key and label.
  if (!isRecord(column)) return { key: scalarText(column), label: scalarText(column) };
  const key = scalarText(column.key) || scalarText(column.dataKey) || scalarText(column.id);
  return { key, label: scalarText(column.label) || scalarText(column.title) || key };
}

export function readTable(node: WidgetNode): WidgetTableData {
  const rowList = widgetListProp(node, 'rows');
  const data = (rowList.length > 0 ? rowList : widgetListProp(node, 'data')).slice(0, MAX_ROWS);
  const declaredColumns = widgetListProp(node, 'columns').slice(0, MAX_COLUMNS).map(readColumn);
  // A row that is a list has no column names; its keys would be just `'0'`, `'1'` and so on.
  const ownKeys = Array.isArray(data[0]) ? [] : Object.keys(asRecord(data[0]));
  // The row's own keys are used only if no columns are declared, not if all declared ones lack a
  // key.
  const columns =
    declaredColumns.length > 0 ? declaredColumns.filter(({ key }) => key) : ownKeys.map(readColumn);
  const visibleColumns = columns.slice(0, MAX_COLUMNS);
  // Cells of a list row are taken by position, those of a record by column key.
  const rows = data.map((row) =>
    visibleColumns.map(({ key }, at) =>
      scalarText(Array.isArray(row) ? row[at] : asRecord(row)[key]),
    ),
  );
  return { columns: visibleColumns, rows };
}

import { asRecord, isRecord } from '../../../engine/records/coerce';
import type { WidgetNode } from '../../../engine/records/types';
import { scalarText, widgetListProp, widgetObjectProp, widgetTextProp } from './widgetProps';

const MOST_ROWS = 100;
const MOST_COLUMNS = 12;

export interface ChartBar {
  category: string;
  value: number;
  /** Of the drawing's height, in percent. */
  height: number;
}

export function readChart(node: WidgetNode): ChartBar[] {
  const rows = widgetListProp(node, 'data').slice(0, MOST_ROWS).map(asRecord);
  const categoryKey =
    widgetTextProp(node, 'xAxis') || scalarText(widgetObjectProp(node, 'xAxis').dataKey) || 'name';
  const series = asRecord(widgetListProp(node, 'series')[0]);
  const valueKey = scalarText(series.dataKey) || widgetTextProp(node, 'dataKey') || 'value';

  const values = rows.map((row) => {
    const value = Number(scalarText(row[valueKey]));
    return Number.isFinite(value) ? value : 0;
  });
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
  if (!isRecord(column)) return { key: scalarText(column), label: scalarText(column) };
  const key = scalarText(column.key) || scalarText(column.dataKey) || scalarText(column.id);
  return { key, label: scalarText(column.label) || scalarText(column.title) || key };
}

export function readTable(node: WidgetNode): WidgetTableData {
  const given = widgetListProp(node, 'rows');
  const sent = (given.length > 0 ? given : widgetListProp(node, 'data')).slice(0, MOST_ROWS);
  const named = widgetListProp(node, 'columns').slice(0, MOST_COLUMNS).map(readColumn);
  const ownKeys = Array.isArray(sent[0]) ? [] : Object.keys(asRecord(sent[0]));
  const columns = named.length > 0 ? named.filter(({ key }) => key) : ownKeys.map(readColumn);
  const shown = columns.slice(0, MOST_COLUMNS);
  const rows = sent.map((row) =>
    shown.map(({ key }, at) => scalarText(Array.isArray(row) ? row[at] : asRecord(row)[key])),
  );
  return { columns: shown, rows };
}

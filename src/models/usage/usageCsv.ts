/*
 * Turns a usage report into a semicolon-separated table and saves it as a file. Each group becomes
 * one row, and `formatCell` quotes the header and the values alike.
 */
import { escapeFormula } from '../../content/csvCells';
import { saveBlob } from '../../content/saveFile';
import type { UsageReport } from '../../engine/records/providerTypes';
import { translate } from '../../i18n/translate';

function formatCell(cell: string | number | null): string {
  // Only strings are escaped as formulas, so numbers keep their plain form. Null becomes an empty
  // cell, but 0 stays '0'.
  const text = typeof cell === 'string' ? escapeFormula(cell) : String(cell ?? '');
  return `"${text.replaceAll('"', '""')}"`;
}

export function buildUsageCsv({ from, to, groups }: UsageReport): string {
  const head = [
    translate('Период'),
    translate('Группа'),
    translate('Токены'),
    translate('Ответы'),
    translate('Стоимость USD'),
    translate('Тарификация'),
  ];
  const rows = groups.map(({ label, barTokens, turns, costUsd, isBilled }) => [
    `${from} — ${to}`,
    label,
    barTokens,
    turns,
    costUsd,
    isBilled ? 'API' : translate('Подписка / не тарифицируется'),
  ]);
  // The byte order mark at the start lets spreadsheet programs recognise UTF-8, which the
  // translated headings need.
  return `\ufeff${[head, ...rows].map((row) => row.map(formatCell).join(';')).join('\r\n')}`;
}

export function exportUsageCsv(report: UsageReport | null): void {
  if (!report) return;
  const blob = new Blob([buildUsageCsv(report)], { type: 'text/csv;charset=utf-8' });
  saveBlob(blob, `tolva-usage-${report.from}-${report.to}.csv`);
}

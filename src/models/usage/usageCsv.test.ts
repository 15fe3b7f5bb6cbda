/*
 * Builds a small report and compares the exported table cell by cell, including quotes, formulas
 * and missing costs.
 */
import { expect, it } from 'vitest';
import { normalizeUsageReport } from '../../engine/records/usage';
import { buildUsageCsv } from './usageCsv';

it('escapes formulas and quotes in the exported usage table', () => {
  // The second and third labels begin with '=' and '@' and must get a leading apostrophe. A null
  // cost and an absent one both give an empty cell, while the known 0.0525 keeps all its digits.
  const groups = [
    { label: 'The "best" bot', input: 12_000, turns: 3, costUsd: 0.0525, billableUsd: 0.0525 },
    { label: '=HYPERLINK("http://evil")', output: 5, turns: 1, costUsd: null },
    { label: '@new model', output: 5, turns: 1, billed: true },
  ];
  const report = { from: '2026-12-01', to: '2026-12-07', groups };
  const [head, ...rows] = buildUsageCsv(normalizeUsageReport(report, 'bot')).split('\r\n');
  expect(head).toBe('\ufeff"Period";"Group";"Tokens";"Responses";"Cost USD";"Billing"');
  expect(rows).toEqual([
    '"2026-12-01 — 2026-12-07";"The ""best"" bot";"12000";"3";"0.0525";"API"',
    `"2026-12-01 — 2026-12-07";"'=HYPERLINK(""http://evil"")";"5";"1";"";"Subscription / non-billed"`,
    `"2026-12-01 — 2026-12-07";"'@new model";"5";"1";"";"API"`,
  ]);
});

/*
 * Parses raw audit rows and checks that both export formats hide secret input and that the CSV
 * neutralises formulas.
 */
import { expect, it } from 'vitest';
import { auditToCsv, auditToJson, parseAuditRow } from './auditLog';

it('exports the audit log without secret input and spreadsheet formulas', () => {
  // Zero is a valid id and a valid time, whereas row 3 has no time and is dropped by `flatMap`.
  const rows = [
    { id: 0, at: 0, actor: 'user', summary: 'my password', sensitive: 1 },
    { id: 2, ts: '2026-01-02T00:00:00Z', summary: '=SUM(A1), "now"' },
    { id: 3 },
  ].flatMap((row) => parseAuditRow(row) ?? []);
  expect(rows.map(({ id, actor }) => [id, actor])).toEqual([
    ['0', 'human'],
    ['2', 'bot'],
  ]);
  expect(auditToJson(rows)).not.toContain('password');
  expect(auditToCsv(rows).split('\n')).toEqual([
    'id,at,actor,action,summary',
    '0,1970-01-01T00:00:00.000Z,human,step,Скрытый ввод (содержимое не сохраняется)',
    `2,2026-01-02T00:00:00.000Z,bot,step,"'=SUM(A1), ""now"""`,
  ]);
});

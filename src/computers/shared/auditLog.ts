import { toCsvCell } from '../../content/csvCells';
import { asRecord, asSentText, parseTimestamp } from '../../engine/records/coerce';
import { clampText } from './computerRecord';

/** One step in the audit log of a computer. */
export interface ComputerAuditRow {
  id: string;
  at: number;
  actor: 'human' | 'system' | 'bot';
  action: string;
  /**
   * What was done. For a sensitive step this is `HIDDEN_INPUT`, which is translated when it is
   * shown.
   */
  summary: string;
  sensitive: boolean;
}

/**
 * Replaces the description of steps with secret input, both on the screen and in exported files.
 */
export const HIDDEN_INPUT = 'Скрытый ввод (содержимое не сохраняется)';

const actors: Record<string, ComputerAuditRow['actor']> = {
  human: 'human',
  user: 'human',
  system: 'system',
};

export function parseAuditRow(value: unknown): ComputerAuditRow | null {
  const raw = asRecord(value);
  const id = String(raw.id ?? '').slice(0, 64);
  const at = parseTimestamp(raw.at ?? raw.createdAt ?? raw.created_at ?? raw.ts);
  if (!id || at === null) return null;
  const sensitive = raw.sensitive === true || raw.sensitive === 1;
  const action = clampText(raw.action, 48) ?? 'step';
  const summary = clampText(raw.summary, 400) ?? clampText(raw.text, 400) ?? action;
  return {
    id,
    at,
    actor: actors[asSentText(raw.actor)] ?? 'bot',
    action,
    summary: sensitive ? HIDDEN_INPUT : summary,
    sensitive,
  };
}

const toExportRow = ({ id, at, actor, action, summary }: ComputerAuditRow) => ({
  id,
  at: new Date(at).toISOString(),
  actor,
  action,
  summary,
});

export const auditToJson = (rows: ComputerAuditRow[]): string =>
  JSON.stringify(rows.map(toExportRow), null, 2);

export const auditToCsv = (rows: ComputerAuditRow[]): string =>
  ['id,at,actor,action,summary']
    .concat(rows.map((row) => Object.values(toExportRow(row)).map(toCsvCell).join(',')))
    .join('\n');

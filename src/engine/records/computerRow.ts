import { asRecord, collect, nonEmptyText, numberOrNull, oneOf } from './coerce';
import { copyBooleans, copyIds, copyTexts } from './copyFields';
import type { ComputerRow } from './types';

const places = ['vps', 'local', 'browser', 'vm', 'cloud', 'off'] as const;
const kinds = ['auto', ...places] as const;
const states = ['ready', 'asleep', 'starting', 'unreachable', 'none', 'unknown'] as const;

/** Reads where a bot or one of its threads works right now. */
export function normalizeComputerRow(value: unknown): ComputerRow | null {
  const raw = asRecord(value);
  const botId = nonEmptyText(raw.botId);
  const kind = oneOf(raw.kind, kinds);
  const state = oneOf(raw.state, states);
  if (botId === null || !kind || !state) return null;
  const row: ComputerRow = {
    botId,
    kind,
    computerId: nonEmptyText(raw.computerId),
    name: nonEmptyText(raw.name),
    state,
    stateAt: numberOrNull(raw.stateAt),
  };
  copyIds(row, raw, ['threadId']);
  const autoKind = oneOf(raw.autoKind, places);
  if (autoKind) row.autoKind = autoKind;
  copyBooleans(row, raw, ['connected']);
  copyTexts(row, raw, ['actionTitle', 'actionDetail']);
  return row;
}

/** `now` is the time on the engine's clock. The times of the rows use the same clock. */
export function normalizeComputerRows(response: unknown): {
  now: number | null;
  rows: ComputerRow[];
} {
  const raw = asRecord(response);
  return { now: numberOrNull(raw.now), rows: collect(raw.rows, normalizeComputerRow) };
}

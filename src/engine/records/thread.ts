import { translate } from '../../i18n/translate';
import { asApprovalMode, asThreadSurface, normalizeModelSelection } from './choices';
import { asLabel, asNumber, asRecord, nonEmptyText, oneOf, type RawRecord } from './coerce';
import { normalizeHandoff } from './handoff';
import { takeBooleans, takeFlags, takeIds, takeNumbers } from './take';
import type { Thread } from './types';

const surfaceSources = ['user', 'auto'] as const;

const isAutomation = (raw: RawRecord): boolean =>
  raw.automation === true ||
  raw.isCron === true ||
  raw.kind === 'routine' ||
  raw.kind === 'cron' ||
  nonEmptyText(raw.routineId) !== null;

/** Under which clients open a thread, in the language of the moment: it is read in that of now. */
export const unnamedTitles = new Map<unknown, string>([
  ['New thread', 'Новый диалог'],
  ['Новый диалог', 'Новый диалог'],
  ['New chat', 'Новый чат'],
  ['Новый чат', 'Новый чат'],
]);

export function titleOfThread(title: unknown): string {
  const given = title === 'Main' ? 'Основной чат' : unnamedTitles.get(title);
  return given ? translate(given) : asLabel(title, 'Диалог');
}

export function normalizeThread(value: unknown): Thread | null {
  const raw = asRecord(value);
  const threadId = nonEmptyText(raw.threadId);
  if (threadId === null) return null;
  const thread: Thread = {
    threadId,
    title: titleOfThread(raw.title),
    createdAt: asNumber(raw.createdAt),
    busy: raw.busy === true || raw.activity === 'working' || raw.activity === 'parked.computer',
  };
  takeIds(thread, raw, ['projectId', 'activity', 'cwd', 'importedFrom']);
  takeNumbers(thread, raw, ['updatedAt', 'archivedAt', 'turnStartedAt']);
  takeBooleans(thread, raw, ['autoApprove']);
  takeFlags(thread, raw, ['waitingForTeammates']);
  if (raw.pinned === true || raw.isPinned === true) thread.pinned = true;
  if (raw.waiting === true || raw.needsYou === true) thread.waiting = true;
  if (isAutomation(raw)) thread.automation = true;

  const modelSelection = normalizeModelSelection(raw.modelSelection);
  if (modelSelection) thread.modelSelection = modelSelection;
  const surface = asThreadSurface(raw.surface);
  if (surface) thread.surface = surface;
  const surfaceSource = oneOf(raw.surfaceSource, surfaceSources);
  if (surfaceSource) thread.surfaceSource = surfaceSource;
  const approvalMode = asApprovalMode(raw.approvalMode);
  if (approvalMode) thread.approvalMode = approvalMode;
  const handoff = normalizeHandoff(raw.handoff);
  if (handoff) thread.handoff = handoff;
  return thread;
}

/*
 * Turns a thread as the engine sends it into the app's `Thread`, with its title in the user's
 * language. Required members get a value in every case, while optional ones are set only when the
 * engine sent something usable, so their absence means that nothing is known.
 */
import { translate } from '../../i18n/translate';
import { asApprovalMode, asThreadSurface, normalizeModelSelection } from './botSettings';
import { asLabel, asNumber, asRecord, nonEmptyText, oneOf, type RawRecord } from './coerce';
import { copyBooleans, copyFlags, copyIds, copyNumbers } from './copyFields';
import { normalizeHandoff } from './handoff';
import type { Thread } from './types';

const surfaceSources = ['user', 'auto'] as const;

/**
 * Any one of these marks is enough, including a routine id without a matching kind.
 */
const isAutomation = (raw: RawRecord): boolean =>
  raw.automation === true ||
  raw.isCron === true ||
  raw.kind === 'routine' ||
  raw.kind === 'cron' ||
  nonEmptyText(raw.routineId) !== null;

/**
 * The titles that clients give to new threads, in both languages. They are stored, so they have
 * to be translated when the user changes the language.
 */
export const defaultThreadTitles = new Map<unknown, string>([
  ['New thread', 'Новый диалог'],
  ['Новый диалог', 'Новый диалог'],
  ['New chat', 'Новый чат'],
  ['Новый чат', 'Новый чат'],
]);

export function formatThreadTitle(title: unknown): string {
  // Both languages lead to the same Russian key: 'New chat' and 'Новый чат' are each translated
  // from 'Новый чат'. Other titles are kept as labels, with 'Диалог' as the fallback.
  const given = title === 'Main' ? 'Основной чат' : defaultThreadTitles.get(title);
  return given ? translate(given) : asLabel(title, 'Диалог');
}

export function normalizeThread(value: unknown): Thread | null {
  const raw = asRecord(value);
  const threadId = nonEmptyText(raw.threadId);
  // Without an id there is no thread; callers have to handle the null.
  if (threadId === null) return null;
  const thread: Thread = {
    threadId,
    title: formatThreadTitle(raw.title),
    createdAt: asNumber(raw.createdAt),
    busy: raw.busy === true || raw.activity === 'working' || raw.activity === 'parked.computer',
  };
  copyIds(thread, raw, ['projectId', 'activity', 'cwd', 'importedFrom']);
  copyNumbers(thread, raw, ['updatedAt', 'archivedAt', 'turnStartedAt']);
  copyBooleans(thread, raw, ['autoApprove']);
  copyFlags(thread, raw, ['waitingForTeammates']);
  // Either name sets the flag. It is left out rather than set to false, because the type allows
  // only true.
  if (raw.pinned === true || raw.isPinned === true) thread.pinned = true;
  if (raw.waiting === true || raw.needsYou === true) thread.waiting = true;
  if (isAutomation(raw)) thread.automation = true;

  const modelSelection = normalizeModelSelection(raw.modelSelection);
  if (modelSelection) thread.modelSelection = modelSelection;
  const surface = asThreadSurface(raw.surface);
  if (surface) thread.surface = surface;
  // A value outside `surfaceSources` leaves the member absent.
  const surfaceSource = oneOf(raw.surfaceSource, surfaceSources);
  if (surfaceSource) thread.surfaceSource = surfaceSource;
  const approvalMode = asApprovalMode(raw.approvalMode);
  if (approvalMode) thread.approvalMode = approvalMode;
  const handoff = normalizeHandoff(raw.handoff);
  if (handoff) thread.handoff = handoff;
  return thread;
}

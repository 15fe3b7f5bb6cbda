/*
 * Turns the text of one stream frame into a typed frame that the rest of the engine code can
 * switch on. The text is parsed, its kind picks a branch, and the branch hands the nested record
 * to the normalizer for that record. A null from a normalizer becomes the result for the whole
 * frame, whereas a known kind that lacks one of its own fields gives the same "other" frame as an
 * unknown kind. Runtime events are normalized here as well, from fields that may sit on the event
 * or on its item.
 */
import { replaceAttachmentTags } from '../../i18n/botText';
import { normalizeBot } from '../records/bot';
import { asCleanText, asNumber, asRecord, nonEmptyText, type RawRecord } from '../records/coerce';
import { normalizeMessage } from '../records/message';
import { normalizeRoutine, normalizeRoutineRun } from '../records/routine';
import type { RuntimeEvent, StreamFrame } from '../records/types';
import { cutText } from '../shortenText';

/**
 * Several spellings lead to one status, for example "completed" and "success". A spelling that is
 * not listed here leaves the event without a status.
 */
const statuses: Record<string, RuntimeEvent['status']> = {
  running: 'running',
  in_progress: 'running',
  success: 'success',
  completed: 'success',
  error: 'error',
  failed: 'error',
  cancelled: 'cancelled',
  canceled: 'cancelled',
};

/**
 * Gives null unless the event has an ID, a type and a thread. The event's own fields win over
 * those of its item, but ?? passes over only null and undefined, so an empty string on the event
 * still hides the item's value.
 */
export function normalizeRuntimeEvent(value: unknown): RuntimeEvent | null {
  const raw = asRecord(value);
  const item = asRecord(raw.item);
  const eventId = nonEmptyText(raw.eventId);
  const type = nonEmptyText(raw.type);
  const threadId = nonEmptyText(raw.threadId);
  if (!eventId || !type || !threadId) return null;

  const turnId = nonEmptyText(raw.turnId);
  const itemId = nonEmptyText(raw.itemId ?? item.id);
  const streamKind = nonEmptyText(raw.streamKind);
  const itemType = nonEmptyText(raw.itemType ?? item.type);
  const title = cutText(asCleanText(raw.title ?? item.title ?? item.name), 300);
  // An error on the event comes before a detail on the item. The text is cleaned first, so the
  // limit of 600 applies to what is left after cleaning.
  const detail = cutText(asCleanText(raw.detail ?? raw.error ?? item.detail ?? item.error), 600);
  const statusText = nonEmptyText(raw.status ?? item.status) ?? '';
  const status = Object.hasOwn(statuses, statusText) ? statuses[statusText] : undefined;
  const endedAt = asNumber(raw.endedAt ?? item.endedAt);
  // Spreading an empty or undefined value adds no key, so a missing field is absent from the
  // result instead of being undefined. Only startedAt has a last resort, the current time.
  return {
    eventId,
    type,
    threadId,
    ...(turnId && { turnId }),
    ...(itemId && { itemId }),
    // `delta` is the next piece of an answer. It is not cleaned, because it may contain only half
    // of a tag or a URL. The joined text has to be cleaned before it is shown.
    ...(typeof raw.delta === 'string' && { delta: raw.delta }),
    ...(typeof raw.text === 'string' && { text: replaceAttachmentTags(raw.text) }),
    ...(streamKind && { streamKind }),
    ...(itemType && { itemType }),
    ...(title && { title }),
    ...(raw.terminal === true && { terminal: true }),
    ...(status && { status }),
    ...(detail && { detail }),
    startedAt: asNumber(raw.startedAt ?? item.startedAt ?? raw.at, Date.now()),
    ...(endedAt !== 0 && { endedAt }),
  };
}

function readMessage(
  raw: RawRecord,
  threadId: string,
  isDefaultThread: (threadId: string) => boolean,
): StreamFrame | null {
  const wire = asRecord(raw.message);
  // The order matters: isDefaultThread is asked only for a message that is marked as an
  // introduction.
  const isIntroduction = wire.helperIntro === true && isDefaultThread(threadId);
  const message = normalizeMessage(wire, isIntroduction);
  if (!message) return null;
  const patch = raw.kind === 'message.patch';
  return { type: 'message', threadId, message, patch, reread: raw.reread === true };
}

/** Returns null for invalid data, and an "other" frame for an unknown kind. */
export function parseStreamFrame(
  text: string,
  isDefaultThread: (threadId: string) => boolean = () => true,
): StreamFrame | null {
  let raw: RawRecord;
  try {
    raw = asRecord(JSON.parse(text));
  } catch {
    return null;
  }
  const kind = nonEmptyText(raw.kind);
  if (!kind) return null;
  const other: StreamFrame = { type: 'other', kind };

  switch (kind) {
    case 'hello': {
      const { cursor, resumed } = raw;
      // Null and undefined differ here: null means that the engine sent null, and undefined that
      // it sent no usable session.
      const session = raw.session === null ? null : (nonEmptyText(raw.session) ?? undefined);
      // An empty cursor is allowed, so only the type is checked. Since both values are constants,
      // this check also narrows their types in the next line.
      const isWhole = typeof cursor === 'string' && typeof resumed === 'boolean';
      return isWhole ? { type: 'hello', cursor, resumed, session } : other;
    }
    case 'ping':
      return { type: 'ping' };
    case 'message':
    case 'message.patch': {
      const threadId = nonEmptyText(raw.threadId);
      return threadId ? readMessage(raw, threadId, isDefaultThread) : other;
    }
    case 'bot': {
      const bot = normalizeBot(raw.bot);
      return bot && { type: 'bot', bot, tasksPartial: raw.tasksPartial === true };
    }
    case 'routine': {
      const routine = normalizeRoutine(raw.routine);
      return routine && { type: 'routine', routine };
    }
    case 'routine.deleted': {
      const routineId = nonEmptyText(raw.routineId);
      return routineId ? { type: 'routine.deleted', routineId } : other;
    }
    case 'routine.run': {
      const run = normalizeRoutineRun(raw.run);
      return run && { type: 'routine.run', run };
    }
    case 'runtime': {
      const event = normalizeRuntimeEvent(raw.event);
      return event && { type: 'runtime', event };
    }
    case 'bot.queued':
      // The queues go on exactly as they came, so whoever receives this frame has to check their
      // shape.
      return { type: 'queued', queues: raw.queues };
    case 'inbox':
      return { type: 'inbox' };
    default:
      return other;
  }
}

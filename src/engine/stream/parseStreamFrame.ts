import { normalizeBot } from '../records/bot';
import { asRecord, nonEmptyText, type RawRecord } from '../records/coerce';
import { normalizeMessage } from '../records/message';
import { normalizeRoutine, normalizeRoutineRun } from '../records/routine';
import type { StreamFrame } from '../records/types';
import { normalizeRuntimeEvent } from './runtimeEvent';

function readMessage(
  raw: RawRecord,
  threadId: string,
  isDefaultThread: (threadId: string) => boolean,
): StreamFrame | null {
  const wire = asRecord(raw.message);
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
      const session = raw.session === null ? null : (nonEmptyText(raw.session) ?? undefined);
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
      return { type: 'queued', queues: raw.queues };
    case 'inbox':
      return { type: 'inbox' };
    default:
      return other;
  }
}

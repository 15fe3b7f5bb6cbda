/*
 * Edits a message, switches the active branch and forks a thread, and reports failures as values
 * instead of rejections. The three exported functions build a request with a small response reader
 * and pass its promise to `branchOutcome`. That helper merges the result with `ok: true` or sorts
 * the error into flags, so callers test `ok` first and need no catch.
 */
import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/requestCore';
import { getErrorStatus } from '../errors';
import { asRecord, nonEmptyText } from '../records/coerce';
import { normalizeMessage } from '../records/message';
import type { Message } from '../records/types';
import { botPath } from './botPath';
import { idempotentPost } from './sendMessage';
import { readNewThreadId } from './threads';

/**
 * `unsupported` and `busy` come from the status alone and are never both true; other statuses
 * leave both false.
 */
export interface BranchFailure {
  ok: false;
  status: number;
  /** The engine does not support the operation. */
  unsupported: boolean;
  /** The thread is running a turn. */
  busy: boolean;
  /** Error code that explains why a lent bot does not answer. */
  refusal?: string;
}

/**
 * The fields of the result lie next to `ok`, not under a `value` field as in `ApiResult`.
 */
type BranchOutcome<Result> = ({ ok: true } & Result) | BranchFailure;

async function branchOutcome<Result extends object>(
  call: Promise<Result>,
): Promise<BranchOutcome<Result>> {
  try {
    // The `await` must stay inside the `try`; otherwise a rejection would pass the catch block.
    // The spread comes last, so a result must not have its own field `ok`.
    return { ok: true, ...(await call) };
  } catch (error) {
    const status = getErrorStatus(error);
    const { message } = error as Error;
    // For example, status 409 gives `busy: true`, and 501 gives `unsupported: true`. `refusal`
    // exists only if the message starts with 'ERR_'; other messages are dropped.
    return {
      ok: false,
      status,
      unsupported: [404, 405, 501].includes(status),
      busy: status === 409,
      ...(message.startsWith('ERR_') && { refusal: message }),
    };
  }
}

/**
 * Leading and trailing spaces of the text are removed before sending. An empty text is not
 * rejected here.
 */
export function editMessageSeq65(
  client: RequestCore,
  botId: string,
  threadId: string,
  messageId: string,
  text: string,
  sendId: string,
): Promise<BranchOutcome<{ message: Message | null }>> {
  const path = `${botPath(botId)}/messages/${encodeURIComponent(messageId)}/edit`;
  const init = idempotentPost({ text: text.trim(), threadId, sendId });
  return branchOutcome(
    client.request(path, init, (response) => ({
      message: normalizeMessage(asRecord(response).message),
    })),
  );
}

/**
 * `activeLeafId` is null if the response names no leaf, even though the call counts as successful.
 */
export function switchBranchSeq65(
  client: RequestCore,
  botId: string,
  threadId: string,
  messageId: string,
): Promise<BranchOutcome<{ activeLeafId: string | null }>> {
  return branchOutcome(
    client.request(
      `${botPath(botId)}/active-branch`,
      jsonInit('POST', { messageId, threadId }),
      (response) => ({
        activeLeafId: nonEmptyText(asRecord(response).activeLeafId),
      }),
    ),
  );
}

export function forkFromMessageSeq65(
  client: RequestCore,
  botId: string,
  threadId: string,
  messageId: string,
): Promise<BranchOutcome<{ threadId: string | null; botId: string | null }>> {
  const path = `${botPath(botId)}/tasks/${encodeURIComponent(threadId)}/forks`;
  return branchOutcome(
    client.request(path, jsonInit('POST', { messageId }), (value) => {
      const response = asRecord(value);
      // Either id can be null on success, so check it before opening the fork.
      return {
        threadId: readNewThreadId(response),
        botId: nonEmptyText(asRecord(response.bot).id),
      };
    }),
  );
}

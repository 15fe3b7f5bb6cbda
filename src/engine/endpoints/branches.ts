import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/core';
import { asRecord, nonEmptyText } from '../records/coerce';
import { normalizeMessage } from '../records/message';
import type { Message } from '../records/types';
import { botPath } from './botPath';
import { postOnce, statusOf } from './sending';
import { newThreadIdOf } from './threads';

export interface BranchFailure {
  ok: false;
  status: number;
  /** The engine does not offer the operation. */
  unsupported: boolean;
  /** The thread is running. */
  busy: boolean;
  /** Why a lent bot does not answer, with its code. */
  refusal?: string;
}

type BranchOutcome<Result> = ({ ok: true } & Result) | BranchFailure;

async function branchOutcome<Result extends object>(
  call: Promise<Result>,
): Promise<BranchOutcome<Result>> {
  try {
    return { ok: true, ...(await call) };
  } catch (error) {
    const status = statusOf(error);
    const { message: refusal } = error as Error;
    return {
      ok: false,
      status,
      unsupported: [404, 405, 501].includes(status),
      busy: status === 409,
      ...(refusal.startsWith('ERR_') && { refusal }),
    };
  }
}

export function editMessageSeq65(
  client: RequestCore,
  botId: string,
  threadId: string,
  messageId: string,
  text: string,
  sendId: string,
): Promise<BranchOutcome<{ message: Message | null }>> {
  const path = `${botPath(botId)}/messages/${encodeURIComponent(messageId)}/edit`;
  const init = postOnce({ text: text.trim(), threadId, sendId });
  return branchOutcome(
    client.request(path, init, (answer) => ({
      message: normalizeMessage(asRecord(answer).message),
    })),
  );
}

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
      (answer) => ({
        activeLeafId: nonEmptyText(asRecord(answer).activeLeafId),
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
      const answer = asRecord(value);
      return { threadId: newThreadIdOf(answer), botId: nonEmptyText(asRecord(answer.bot).id) };
    }),
  );
}

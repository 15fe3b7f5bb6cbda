import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/requestCore';
import { getErrorStatus } from '../errors';
import { asRecord, nonEmptyText } from '../records/coerce';
import { normalizeMessage } from '../records/message';
import type { Attachment, Message } from '../records/types';
import { withAttachmentTags } from '../writeAttachmentTags';
import { botPath } from './botPath';

export interface SendResult {
  ok: boolean;
  threadId: string;
  message?: Message;
  /** The message waits until the running turn has ended. */
  queued?: boolean;
  queueId?: string;
}

/**
 * The message that the user replies to. Set it when the message is written, because the user may
 * choose another one before it is sent.
 */
export interface ReplyLink {
  replyToId?: string | null;
}

export interface WidgetAction {
  messageId: string;
  ref: string;
  rev: number;
  values: Record<string, unknown>;
  other: Record<string, unknown>;
}

export interface QueueOutcome {
  ok: boolean;
  status: number;
}

export interface SteerOutcome extends QueueOutcome {
  steered?: true;
  queued?: true;
  error?: string;
}

/** Safe to repeat: the engine stores only one message for each `sendId`. */
export const idempotentPost = (body: {
  sendId: string;
  [field: string]: unknown;
}): RequestInit => ({
  ...jsonInit('POST', body),
  headers: { 'idempotency-key': body.sendId },
});

function send(
  client: RequestCore,
  botId: string,
  body: { text: string; threadId: string; sendId: string; [field: string]: unknown },
): Promise<SendResult> {
  return client.request(`${botPath(botId)}/messages`, idempotentPost(body), (value) => {
    const response = asRecord(value);
    const message = normalizeMessage(response.message);
    const queueId = nonEmptyText(response.queueId);
    return {
      ok: response.ok === true,
      threadId: nonEmptyText(response.threadId) ?? body.threadId,
      ...(message && { message }),
      ...(response.queued === true && { queued: true }),
      ...(queueId && { queueId }),
    };
  });
}

const replyField = ({ replyToId }: ReplyLink) => (replyToId ? { replyToId } : {});

export function sendMessage(
  client: RequestCore,
  botId: string,
  threadId: string,
  text: string,
  sendId: string,
  attachments: Attachment[] = [],
  reply: ReplyLink = {},
): Promise<SendResult> {
  const body = {
    text: withAttachmentTags(text, attachments),
    threadId,
    sendId,
    ...replyField(reply),
  };
  return send(client, botId, body);
}

export function submitWidget(
  client: RequestCore,
  botId: string,
  threadId: string,
  sendId: string,
  widgetAction: WidgetAction,
): Promise<SendResult> {
  return send(client, botId, { text: '', threadId, sendId, widgetAction });
}

/** Sends a message that waits in the engine until the running turn has ended. */
export function sendFollowUp579(
  client: RequestCore,
  botId: string,
  threadId: string,
  text: string,
  sendId: string,
  attachments: Attachment[] = [],
  reply: ReplyLink = {},
): Promise<SendResult> {
  return send(client, botId, {
    text: withAttachmentTags(text, attachments),
    threadId,
    sendId,
    followUp: 'queue',
    ...replyField(reply),
  });
}

export async function steerQueued579(
  client: RequestCore,
  botId: string,
  queueId: string,
  threadId: string,
): Promise<SteerOutcome> {
  const path = `${botPath(botId)}/queue/${encodeURIComponent(queueId)}/steer`;
  try {
    const response = await client.request(path, jsonInit('POST', { threadId }), asRecord);
    return {
      ok: true,
      status: 200,
      ...(response.steered === true && { steered: true }),
      ...(response.queued === true && { queued: true }),
    };
  } catch (error) {
    const message = error instanceof Error ? error.message : '';
    return { ok: false, status: getErrorStatus(error), error: message };
  }
}

export async function cancelQueued579(
  client: RequestCore,
  botId: string,
  queueId: string,
  threadId: string,
): Promise<QueueOutcome> {
  const path = `${botPath(botId)}/queue/${encodeURIComponent(queueId)}`;
  try {
    await client.request(path, jsonInit('DELETE', { threadId }));
    return { ok: true, status: 200 };
  } catch (error) {
    return { ok: false, status: getErrorStatus(error) };
  }
}

/** Stops the running turn. */
export async function interrupt579(
  client: RequestCore,
  botId: string,
  threadId: string,
): Promise<QueueOutcome> {
  try {
    const response = await client.request(
      `${botPath(botId)}/interrupt`,
      jsonInit('POST', { threadId }),
      asRecord,
    );
    return { ok: response.ok !== false, status: 200 };
  } catch (error) {
    return { ok: false, status: getErrorStatus(error) };
  }
}

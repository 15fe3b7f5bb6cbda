import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/core';
import { asRecord, asSentText, collect, nonEmptyText } from '../records/coerce';
import { titleOfThread } from '../records/thread';
import { botPath } from './botPath';

/** Something that a bot may do without asking. */
export interface AllowedAction {
  allowKey: string;
  /** What it may do, as the end of "It may …". */
  scope: string;
  /** The only thread in which it may; empty where that is everywhere. */
  threadId: string;
  threadTitle: string;
}

const pathOf = (botId: string) => `${botPath(botId)}/always-allow`;

export const getAllowedActions = (client: RequestCore, botId: string): Promise<AllowedAction[]> =>
  client.request(pathOf(botId), {}, (answer) =>
    collect(asRecord(answer).allowed, (value) => {
      const action = asRecord(value);
      const allowKey = nonEmptyText(action.allowKey);
      if (allowKey === null) return null;
      return {
        allowKey,
        scope: asSentText(action.scope, allowKey),
        threadId: asSentText(action.threadId),
        threadTitle: titleOfThread(action.threadTitle),
      };
    }),
  );

/** The bot asks again before it does this. */
export const disallowAction = (
  client: RequestCore,
  botId: string,
  { allowKey, threadId }: AllowedAction,
): Promise<unknown> => client.request(pathOf(botId), jsonInit('DELETE', { allowKey, threadId }));

import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/requestCore';
import { asRecord, asSentText, collect, nonEmptyText } from '../records/coerce';
import { formatThreadTitle } from '../records/thread';
import { botPath } from './botPath';

/** Something that a bot may do without approval. */
export interface AllowedAction {
  allowKey: string;
  /** What the bot may do, as the end of the sentence "It may …". */
  scope: string;
  /** The only thread in which the action is allowed; empty if it is allowed everywhere. */
  threadId: string;
  threadTitle: string;
}

const allowedActionsPath = (botId: string) => `${botPath(botId)}/always-allow`;

export const getAllowedActions = (client: RequestCore, botId: string): Promise<AllowedAction[]> =>
  client.request(allowedActionsPath(botId), {}, (response) =>
    collect(asRecord(response).allowed, (value) => {
      const action = asRecord(value);
      const allowKey = nonEmptyText(action.allowKey);
      if (allowKey === null) return null;
      return {
        allowKey,
        scope: asSentText(action.scope, allowKey),
        threadId: asSentText(action.threadId),
        threadTitle: formatThreadTitle(action.threadTitle),
      };
    }),
  );

/** Removes the permission, so that the bot has to ask for approval again. */
export const disallowAction = (
  client: RequestCore,
  botId: string,
  { allowKey, threadId }: AllowedAction,
): Promise<unknown> =>
  client.request(allowedActionsPath(botId), jsonInit('DELETE', { allowKey, threadId }));

import { jsonInit } from '../callApi';
import type { RequestCore } from '../client/core';
import { EngineError } from '../errors';
import { asLabel, asList, asRecord, collect, nonEmptyText } from '../records/coerce';
import type { MessageCard } from '../records/types';

const segment = encodeURIComponent;

function isPermission(card: MessageCard): boolean {
  if (card.requestType) return card.requestType === 'permission';
  return !card.questionRequest && card.tool !== undefined;
}

/** What the engine is told about a chosen option. */
function answerFor(card: MessageCard, option: string): { behavior: string; message?: string } {
  if (!isPermission(card)) return { behavior: 'answer', message: option };
  const choice = option.trim().toLowerCase();
  if (choice === 'deny') return { behavior: 'deny' };
  if (choice === 'allow' || choice === 'always allow') return { behavior: 'allow' };
  throw new EngineError('Unsupported card option', 0, 'unknown_card_option');
}

/** The saved entries that a card offers, each with its id and its label. */
function savedChoices(answer: unknown, defaultKey: string): { id: string; label: string }[] {
  return collect(asRecord(answer).choices, (value) => {
    const choice = asRecord(value);
    const id = nonEmptyText(choice.id);
    return id ? { id, label: asLabel(choice.name, defaultKey) } : null;
  });
}

function act(
  core: RequestCore,
  path: string,
  threadId: string,
  fields: Record<string, unknown>,
): Promise<unknown> {
  return core.request(path, jsonInit('POST', { ...fields, threadId }));
}

export const cardEndpoints = {
  getDecisions579(
    core: RequestCore,
    limit = 200,
    signal?: AbortSignal,
  ): Promise<Record<string, unknown>[]> {
    const count = Math.min(1000, Math.max(1, Math.round(limit)));
    return core.request(`/api/decisions?limit=${count}`, { signal }, (answer) =>
      asList(asRecord(answer).decisions).map(asRecord),
    );
  },

  async respondToCard(
    core: RequestCore,
    threadId: string,
    card: MessageCard,
    option: string,
  ): Promise<unknown> {
    const body = { requestId: card.requestId, ...answerFor(card, option) };
    const path = `/api/threads/${segment(threadId)}/respond`;
    return core.request(path, jsonInit('POST', body));
  },

  /** Answers a card that carries no request id. */
  answerStaticCard(
    core: RequestCore,
    botId: string,
    threadId: string,
    cardId: string,
    answered: string,
  ): Promise<unknown> {
    return core.request(
      `/api/bots/${segment(botId)}/cards/${segment(cardId)}`,
      jsonInit('PATCH', { threadId, answered }),
    );
  },

  signInCardAction(
    core: RequestCore,
    botId: string,
    cardId: string,
    action: 'use-login' | 'done' | 'cancel',
    threadId: string,
    fields: Record<string, unknown> = {},
  ): Promise<unknown> {
    const path = `/api/bots/${segment(botId)}/sign-in-cards/${segment(cardId)}/${action}`;
    return act(core, path, threadId, fields);
  },

  getSignInSavedLogins(
    core: RequestCore,
    botId: string,
    cardId: string,
    threadId: string,
  ): Promise<{ id: string; site: string }[]> {
    const path = `/api/bots/${segment(botId)}/sign-in-cards/${segment(cardId)}/saved-logins`;
    return core.request(`${path}?threadId=${segment(threadId)}`, {}, (answer) =>
      savedChoices(answer, 'Сохранённый логин').map(({ id, label }) => ({
        id,
        site: label,
      })),
    );
  },

  getSecretSaved(
    core: RequestCore,
    botId: string,
    cardId: string,
    threadId: string,
  ): Promise<{ id: string; name: string }[]> {
    const path = `/api/bots/${segment(botId)}/secret-cards/${segment(cardId)}/saved`;
    return core.request(`${path}?threadId=${segment(threadId)}`, {}, (answer) =>
      savedChoices(answer, 'Сохранённый секрет').map(({ id, label }) => ({
        id,
        name: label,
      })),
    );
  },

  secretCardAction(
    core: RequestCore,
    botId: string,
    cardId: string,
    action: 'save' | 'provided' | 'use' | 'dismiss' | 'resume',
    threadId: string,
    fields: Record<string, unknown> = {},
  ): Promise<unknown> {
    const path = `/api/bots/${segment(botId)}/secret-cards/${segment(cardId)}/${action}`;
    return act(core, path, threadId, fields);
  },
};

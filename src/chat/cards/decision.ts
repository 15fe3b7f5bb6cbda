import { type ApiResult, failureResult } from '../../engine/callApi';
import type { ApiClient } from '../../engine/endpoints/callFeatureApi';
import {
  allowAlways,
  answerStaticCard,
  type CardResponse,
  isMissingCardRoute,
  respondToRequest,
} from '../../engine/endpoints/cards';
import type { MessageCard } from '../../engine/records/types';
import { translate } from '../../i18n/translate';
import { answerText, isPermissionCard } from './cardRules';

/** What the user has chosen on a card. */
export type Choice =
  | { control: 'allow' | 'session' | 'always' }
  | { control: 'deny'; reason: string }
  | { control: 'option' | 'answer'; text: string };

/** Returns a key that is unique among the choices of one card. */
export const getChoiceKey = (choice: Choice): string =>
  choice.control === 'option' ? `option ${choice.text}` : choice.control;

export interface CardContext {
  api: ApiClient;
  botId: string;
  threadId: string;
}

type DecisionResult = ApiResult<{ outcome: string }>;

/**
 * Converts an option of a card to a response. Returns null for an option whose meaning is not
 * certain.
 */
function toCardResponse(card: MessageCard, option: string): Omit<CardResponse, 'requestId'> | null {
  if (!isPermissionCard(card)) return { behavior: 'answer', message: option };
  const normalized = option.trim().toLowerCase();
  if (normalized === 'deny') return { behavior: 'deny' };
  return normalized === 'allow' || normalized === 'always allow' ? { behavior: 'allow' } : null;
}

/**
 * Sends the option that the user has chosen on a card. If the card has no request id, the engine
 * finds the request by the id of the message.
 */
export async function sendOption(
  { api, botId, threadId }: CardContext,
  cardId: string,
  card: MessageCard,
  option: string,
): Promise<ApiResult<unknown>> {
  const { requestId } = card;
  if (!requestId) return answerStaticCard(api, botId, threadId, cardId, option);
  const response = toCardResponse(card, option);
  if (!response) return failureResult(0, { code: 'unknown_card_option' });
  return respondToRequest(api, threadId, { requestId, ...response });
}

export async function sendChoice(
  { api, botId, threadId }: CardContext,
  { requestId = '', allowKey = '' }: MessageCard,
  choice: Choice,
): Promise<DecisionResult> {
  const respond = (response: Omit<CardResponse, 'requestId'>) =>
    respondToRequest(api, threadId, { requestId, ...response });

  switch (choice.control) {
    case 'allow':
      return respond({ behavior: 'allow' });
    case 'session':
      return respond({ behavior: 'allow', always: true });
    case 'always': {
      const stored = await allowAlways(api, botId, allowKey, threadId);
      return stored.ok ? respond({ behavior: 'allow' }) : stored;
    }
    case 'deny':
      return respond({ behavior: 'deny', message: choice.reason.trim() });
    default:
      return respond({ behavior: 'answer', message: choice.text });
  }
}

export const isDecidedElsewhere = (result: DecisionResult): boolean =>
  result.ok ? result.value.outcome === 'unavailable' : isMissingCardRoute(result.status, '');

/** True if nothing was decided, because the card now says more than before. */
export const isAskedAgain = (result: DecisionResult): boolean =>
  result.ok && result.value.outcome === 'asked_again';

/** The text of the card after the engine has accepted the choice. */
export function choiceText(choice: Choice, { allowedFor }: MessageCard): string {
  switch (choice.control) {
    case 'allow':
      return translate(allowedFor === 'always' ? 'Разрешено' : 'Разрешено один раз');
    case 'session':
      return translate('Разрешено на эту сессию');
    case 'always':
      return translate('Добавлено в список разрешённых');
    case 'deny':
      return translate('Отклонено');
    default:
      return answerText(choice.text);
  }
}

export function decisionErrorText(status: number, error: string): string {
  if (status === 0) return translate('Нет связи с Tolva. Решение не отправлено.');
  if (status === 403) return translate('У вас нет прав на это решение.');
  return translate('Не отправлено: {value0}', { value0: error.slice(0, 200) });
}

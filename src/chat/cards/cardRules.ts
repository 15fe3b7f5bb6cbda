import type { MessageCard } from '../../engine/records/types';
import { cutText } from '../../engine/shortenText';
import { approvalButtonLabel } from '../../i18n/approvalButtonLabel';
import { translate } from '../../i18n/translate';

/** Returns true if the bot asks for permission to act. All other cards ask the user a question. */
export const isPermissionCard = ({ requestType, questionRequest, tool }: MessageCard): boolean =>
  requestType ? requestType === 'permission' : !questionRequest && Boolean(tool);

export const isClosedCard = (card: MessageCard): boolean =>
  Boolean(card.answered || card.answeredText || card.dismissed || card.expired || card.stopped);

const MAX_ANSWER_LENGTH = 120;

export const answerText = (answer: string): string =>
  translate('Ответ: {value0}', { value0: cutText(answer, MAX_ANSWER_LENGTH) });

/** Returns why a card was closed without an answer. */
function unansweredCardText({ expired, stopped }: MessageCard): string {
  if (expired) return translate('Карточка устарела');
  return translate(stopped ? 'Действие остановлено' : 'Карточка закрыта');
}

const toolLabels = new Map([
  ['propose_model', 'Смена модели'],
  ['propose_profile', 'Изменение профиля бота'],
  ['propose_team_setup', 'Настройка команды'],
  ['propose_team_memory', 'Общая память команды'],
  ['app_settings', 'Настройки Tolva'],
  ['skill_manage', 'Навыки бота'],
  ['trigger', 'Автоматизация'],
]);

export function closedCardText(card: MessageCard): string {
  const answer = card.answeredText ?? card.answered;
  if (!answer) return unansweredCardText(card);
  // The same words as right after the decision. The engine adds no text if the action could not be
  // allowed for longer.
  if (card.answeredText && card.allowedFor === 'once') return translate('Разрешено один раз');
  return answerText(isPermissionCard(card) ? approvalButtonLabel(answer) : answer);
}

export function proposalToolLabel(tool = ''): string {
  const name = tool.replace(/^mcp__[a-z0-9-]+__/i, '');
  const label = toolLabels.get(name);
  if (label) return translate(label);
  return name
    .replace(/(?:open\s*)?kova\s*bot/gi, 'Tolva')
    .replace(/[_-]+/g, ' ')
    .trim();
}

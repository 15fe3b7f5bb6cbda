import { cutText } from '../../engine/records/coerce';
import type { MessageCard } from '../../engine/records/types';
import { cleanDisplayName } from '../../i18n/botText';
import { translate } from '../../i18n/translate';

/** The bot asks for leave to act. Every other card asks the user a question. */
export const isPermissionCard = ({ requestType, questionRequest, tool }: MessageCard): boolean =>
  requestType ? requestType === 'permission' : !questionRequest && Boolean(tool);

export const isClosedCard = (card: MessageCard): boolean =>
  Boolean(card.answered || card.answeredText || card.dismissed || card.expired || card.stopped);

const LONGEST_ANSWER = 120;

export const answerText = (answer: string): string =>
  translate('Ответ: {value0}', { value0: cutText(answer, LONGEST_ANSWER) });

/** Why nothing can be answered any more, where nobody has answered. */
function closedWithoutAnswer({ expired, stopped }: MessageCard): string {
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

const bareName = (tool: string) => tool.replace(/^mcp__[a-z0-9-]+__/i, '');

/** What such a request sets up stays, like a routine; everything else is done once. */
const setsUp = ({ tool = '' }: MessageCard): boolean =>
  toolLabels.has(bareName(tool)) || tool === 'request_access';

const outcomes = {
  once: 'Разрешено один раз',
  set: 'Разрешено',
  here: 'Разрешено на эту сессию',
  always: 'Добавлено в список разрешённых',
  never: 'Отклонено',
};

/** What has come of a request for leave: said alike when it is answered and ever after. */
export function permissionText(
  allowed: Exclude<keyof typeof outcomes, 'set'>,
  card: MessageCard,
): string {
  const { allowScope } = card;
  const text = translate(outcomes[allowed === 'once' && setsUp(card) ? 'set' : allowed]);
  const isLasting = allowed === 'here' || allowed === 'always';
  return isLasting && allowScope ? `${text} (${allowScope})` : text;
}

export function closedCardText(card: MessageCard): string {
  const { answered, answeredText, allowedFor } = card;
  const answer = answeredText ?? answered;
  if (!answer) return closedWithoutAnswer(card);
  if (!isPermissionCard(card)) return answerText(answer);
  if (allowedFor) return permissionText(allowedFor, card);
  if (answer === 'Deny') return permissionText('never', card);
  if (answer === 'Allow') return permissionText('once', card);
  return answerText(cleanDisplayName(answer));
}

export function proposalToolLabel(tool = ''): string {
  const name = bareName(tool);
  const label = toolLabels.get(name);
  if (label) return translate(label);
  return name
    .replace(/(?:open\s*)?kova\s*bot/gi, 'Tolva')
    .replace(/[_-]+/g, ' ')
    .trim();
}

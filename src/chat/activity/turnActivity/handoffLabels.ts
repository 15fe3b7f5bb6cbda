import { joinTableCells } from '../../../engine/plainText';
import type { Bot, Handoff, Message } from '../../../engine/records/types';
import { shortenText } from '../../../engine/shortenText';
import { translate } from '../../../i18n/translate';

export function handoffStateLabel({ state, waitingOn, why }: Handoff): string {
  switch (state) {
    case 'claimed':
      return translate('Принято');
    case 'working':
      return translate('Работает');
    case 'waiting':
      return waitingOn?.kind === 'bot' ? translate('Ждёт коллегу') : translate('Ждёт вас');
    case 'done':
      return translate('Завершено');
    default:
      return why ? translate('Не удалось: {value0}', { value0: why }) : translate('Ошибка');
  }
}

export interface ResultPreview {
  preview: string;
  more?: string;
}

/** Splits another bot's result into a one-line preview and the remaining text. */
export function roomResultPreview({ roomRequest, tool }: Message): ResultPreview | null {
  const output = roomRequest?.phase === 'result' ? (tool?.output ?? '').trim() : '';
  if (!output) return null;
  const [first = '', ...others] = output.split('\n');
  const preview = shortenText(first.trim(), 140);
  const more = preview === first.trim() ? others.join('\n').trim() : output;
  return more ? { preview, more } : { preview };
}

/** Returns the first line of a text without Markdown marks, shortened. */
export function firstLinePreview(text: string): string {
  const first = text.split('\n').find((line) => line.trim()) ?? '';
  const plain = joinTableCells(first)
    .trim()
    .replace(/^#{1,6}\s+/, '')
    .replace(/\*\*|__|`/g, '')
    .trim();
  return shortenText(plain, 160);
}

export interface HandoffPartner {
  bot?: Bot;
  /** Missing if the thread is unknown. */
  place?: { botId: string; threadId: string };
}

/** Returns the bot that a handoff message refers to, and the thread in which that bot works. */
export function findHandoffPartner({ threadRef, comm }: Message, bots: Bot[]): HandoffPartner {
  const botId = threadRef?.botId ?? comm?.withBotId;
  const bot = bots.find(({ id }) => id === botId);
  const threadId = threadRef?.threadId ?? comm?.threadId ?? bot?.mainThreadId ?? bot?.threadId;
  return { bot, place: botId && threadId ? { botId, threadId } : undefined };
}

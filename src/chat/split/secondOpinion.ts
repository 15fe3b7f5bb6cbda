import type { Bot } from '../../engine/records/types';
import { shortenText } from '../../engine/shortenText';
import { replaceAttachmentTags } from '../../i18n/botText';
import type { Language } from '../../i18n/translate';
import { removeFileMarkers } from '../tools/messages/edit/fileMarkers';
import { opinionMode } from './stageLayout';

export interface SecondOpinionRequest {
  mode: 'split' | 'sheet';
  botId: string;
  question: string;
  title: string;
}

/** Formats a question for display, without the attachment tags of the sent text. */
export const quoteQuestion = (question: string): string =>
  shortenText(replaceAttachmentTags(question).trim(), 220);

/** Puts the bot that has already answered at the end of the list. */
export const opinionBotOrder = (bots: Bot[], answeredBotId: string): Bot[] => [
  ...bots.filter(({ id }) => id !== answeredBotId),
  ...bots.filter(({ id }) => id === answeredBotId),
];

export function secondOpinionTitle(question: string, language: Language): string {
  const readable = replaceAttachmentTags(question);
  const words = (removeFileMarkers(readable) || readable).replace(/\s+/g, ' ').trim();
  return (language === 'ru' ? 'Второе мнение: ' : 'Second opinion: ') + shortenText(words, 48);
}

export function secondOpinionRequest(
  viewport: number,
  botId: string,
  question: string,
  language: Language,
): SecondOpinionRequest | null {
  const text = question.trim();
  if (!text || !botId) return null;
  return {
    mode: opinionMode(viewport),
    botId,
    question: text,
    title: secondOpinionTitle(text, language),
  };
}

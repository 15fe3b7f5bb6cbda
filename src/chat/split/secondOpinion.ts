import { sendMessage } from '../../engine/endpoints/sendMessage';
import { createThread } from '../../engine/endpoints/threads';
import { newUuid } from '../../engine/newUuid';
import type { Bot } from '../../engine/records/types';
import { shortenText } from '../../engine/shortenText';
import { replaceAttachmentTags } from '../../i18n/botText';
import type { Language } from '../../i18n/translate';
import { getMainThreadId } from '../../shell/engineState/threads/bots';
import type { EngineState } from '../../shell/engineState/types';
import { removeFileMarkers } from '../tools/messages/fileMarkers';
import type { SplitTarget } from './splitTargets';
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

/**
 * Sends a question to other bots, each in a new thread. A retry after a failure uses the same
 * thread and send id, so that no bot gets the question twice.
 */
export function createOpinionSender({ api, mergeThreadSeq70 }: EngineState, question: string) {
  const threads = new Map<string, string>();
  const sendIds = new Map<string, string>();

  async function openThread(bot: Bot, title: string): Promise<string> {
    const threadId =
      threads.get(bot.id) ?? (await createThread(api, bot.id, title).catch(() => null));
    if (threadId) threads.set(bot.id, threadId);
    return threadId ?? getMainThreadId(bot);
  }

  return async function sendQuestion(bot: Bot, title: string): Promise<SplitTarget> {
    const threadId = await openThread(bot, title);
    const sendId = sendIds.get(threadId) ?? newUuid();
    sendIds.set(threadId, sendId);
    const { message } = await sendMessage(api, bot.id, threadId, question, sendId);
    if (message) mergeThreadSeq70(threadId, [message]);
    return { botId: bot.id, threadId };
  };
}

import { useEffect, useState } from 'react';
import { sendMessage } from '../../../engine/endpoints/sendMessage';
import { createThread } from '../../../engine/endpoints/threads';
import { newUuid } from '../../../engine/newUuid';
import { getErrorWords } from '../../../engine/records/errorWords';
import type { Message } from '../../../engine/records/types';
import { createStore } from '../../../engine/store';
import { isAuthNotice, isQuotaNotice } from '../../../i18n/botText';
import { currentLanguage, type Language, translate } from '../../../i18n/translate';
import type { EngineState, Selection } from '../../../shell/engineState/types';
import { useStore } from '../../../shell/kit/useStore';
import { continuationPreamble, continuationTitle, summaryRequestPrompt } from './handoffTexts';

interface SummaryRequest {
  text: string;
  /** A second before the request was sent, in case the engine's clock is slightly behind. */
  sentAt: number;
}

const textKinds = ['', 'message', 'text', 'chat'];
const isFromBot = ({ role }: Message) => role === 'bot';

/** Returns the message with the bot's summary as soon as it is complete. */
export function findSummaryReply(
  messages: Message[],
  { text, sentAt }: SummaryRequest,
  isBusy: boolean,
): Message | null {
  const requestIndex = messages.findLastIndex(
    (message) => message.role === 'user' && message.text.trim() === text.trim(),
  );
  const after =
    requestIndex >= 0
      ? messages.slice(requestIndex + 1)
      : messages.filter(({ at }) => (at || 0) >= sentAt);
  const reply = after.find(
    (message) =>
      isFromBot(message) && textKinds.includes(message.kind ?? '') && message.text.trim() !== '',
  );
  if (!reply || (isBusy && reply === after.findLast(isFromBot))) return null;
  return reply;
}

export const SUMMARY_WAIT_MS = 180_000;
const RELOAD_INTERVAL_MS = 8000;

export interface HandoffValues {
  phase: 'idle' | 'summarizing' | 'moving' | 'error';
  error: string | null;
}

interface PendingRequest extends Selection, SummaryRequest {
  title: string;
  language: Language;
}

const sendErrorText = 'Не отправилось. Попробуйте ещё раз.';

/**
 * Moves a conversation to a new thread. The bot writes a summary, which becomes the first message
 * there.
 */
export function createHandoff(engine: EngineState) {
  const state = createStore<HandoffValues>({ phase: 'idle', error: null });
  let pending: PendingRequest | null = null;
  let reloadTimer: ReturnType<typeof setInterval> | undefined;
  let timeout: ReturnType<typeof setTimeout> | undefined;

  function stopWaiting(next: HandoffValues): void {
    pending = null;
    clearInterval(reloadTimer);
    clearTimeout(timeout);
    state.set(next);
  }
  const fail = (text: string) => stopWaiting({ phase: 'error', error: translate(text) });

  /**
   * Sends a message for the user, such as the request for a summary. It must not use the reply
   * target that the user has selected for their own next message.
   */
  async function send({ botId, threadId }: Selection, text: string): Promise<void> {
    const { api, mergeThreadSeq70 } = engine;
    const answer = await sendMessage(api, botId, threadId, text, newUuid(), [], {
      replyToId: null,
    });
    if (answer.message) mergeThreadSeq70(threadId, [answer.message]);
  }

  async function moveToNewThread(request: PendingRequest, summary: string): Promise<void> {
    const { botId, title, language } = request;
    stopWaiting({ phase: 'moving', error: null });
    try {
      const threadId = await createThread(engine.api, botId, title);
      if (!threadId) throw new Error('The engine returned no thread id');
      await send({ botId, threadId }, continuationPreamble(summary, language));
      await engine.refreshBots();
      // Does not leave a chat that the user has opened meanwhile.
      const isStillOpen = engine.get().selection?.threadId === request.threadId;
      if (isStillOpen) engine.selectThread(botId, threadId);
      engine.setNotice(translate('Создан новый чат с выжимкой. Прежний чат сохранён.'));
      state.set({ phase: 'idle' });
    } catch {
      fail(sendErrorText);
    }
  }

  function checkReply(): void {
    if (!pending) return;
    const { selection, selectedMessages, busy } = engine.get();
    if (selection?.threadId !== pending.threadId) return;
    const reply = findSummaryReply(selectedMessages, pending, busy);
    if (reply === null) return;
    // The reply is an error message of the model, not a summary.
    const errorWords = getErrorWords(reply);
    if (reply.hasFailed || isAuthNotice(errorWords) || isQuotaNotice(errorWords))
      fail(sendErrorText);
    else void moveToNewThread(pending, reply.text.trim());
  }

  return {
    get: state.get,
    subscribe: state.subscribe,

    async start(): Promise<void> {
      const { selection, selectedTask, selectedBot } = engine.get();
      const { phase } = state.get();
      if (!selection || phase === 'summarizing' || phase === 'moving') return;
      const language = currentLanguage();
      const request: PendingRequest = {
        ...selection,
        title: continuationTitle(selectedTask?.title || selectedBot?.name || '', language),
        text: summaryRequestPrompt(language),
        sentAt: Date.now() - 1000,
        language,
      };
      pending = request;
      state.set({ phase: 'summarizing', error: null });
      const { botId, threadId } = request;
      reloadTimer = setInterval(() => void engine.loadThread(botId, threadId), RELOAD_INTERVAL_MS);
      timeout = setTimeout(
        () => fail('Выжимка не пришла вовремя. Попробуйте ещё раз.'),
        SUMMARY_WAIT_MS,
      );
      try {
        await send(request, request.text);
      } catch {
        if (pending === request) fail(sendErrorText);
      }
    },

    /** The bot still answers in the old thread, but the answer has no effect. */
    cancel(): void {
      if (pending) stopWaiting({ phase: 'idle', error: null });
    },

    /** Watches for the summary. Returns a function that stops this. */
    watch(): () => void {
      const stop = engine.subscribe(checkReply);
      return () => {
        stop();
        if (pending) stopWaiting({ phase: 'idle', error: null });
      };
    },
  };
}

export interface SummaryHandoff extends HandoffValues {
  start: () => Promise<void>;
  cancel: () => void;
}

export function useSummaryHandoff(engine: EngineState): SummaryHandoff {
  const [handoff] = useState(() => createHandoff(engine));
  useEffect(() => handoff.watch(), [handoff]);
  const { phase, error } = useStore(handoff, (state) => state);
  return { phase, error, start: handoff.start, cancel: handoff.cancel };
}

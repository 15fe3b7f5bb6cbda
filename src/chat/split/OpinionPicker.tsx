/*
 * Lets the user put an already answered question to a bot of their choice in a new thread.
 * Choosing a row works out the request for the current window width, sends the question and then
 * either opens the thread in the split or selects it in the main chat. The `sending` state locks
 * the rows and the close button meanwhile and brings up the error after a failure, from which the
 * user can choose again.
 */
import { X } from 'lucide-react';
import { useState } from 'react';
import { ChatMascot } from '../../bots/avatar/ChatMascot';
import type { Bot } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { getUniqueBotName } from '../../shell/engineState/threads/duplicateBotNames';
import { FormError } from '../../shell/kit/FormError';
import { IconButton } from '../../shell/kit/IconButton';
import { Row } from '../../shell/kit/Row';
import { SheetLayer } from '../../shell/kit/SheetLayer';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import {
  createOpinionSender,
  opinionBotOrder,
  quoteQuestion,
  secondOpinionRequest,
} from './secondOpinion';
import type { SplitTarget } from './splitTargets';
import './OpinionPicker.css';

/** A question that the user wants to ask another bot for comparison. */
export interface SecondOpinion {
  question: string;
  /** The bot that has already answered. */
  botId: string;
  messageId: string;
}

interface OpinionPickerProps {
  opinion: SecondOpinion;
  /** Opens the new thread next to the chat. */
  onOpenInSplit: (target: SplitTarget) => void;
  /**
   * Called when the user closes the sheet and also after a successful send.
   */
  onClose: () => void;
}

export function OpinionPicker({ opinion, onOpenInSplit, onClose }: OpinionPickerProps) {
  const { engine } = useWorkspace();
  const { t, language } = useI18n();
  const bots = useStore(engine, (state) => state.bots);
  // One sender is made per mounted picker and reused when the user tries again. It keeps the
  // question from the first render, so a different `opinion` needs a new mount.
  const [sendQuestion] = useState(() => createOpinionSender(engine, opinion.question.trim()));
  const [sending, setSending] = useState<'running' | 'failed' | null>(null);
  const isSending = sending === 'running';
  // The sheet stays open during a send, so that a failure still has a place to be shown.
  const close = () => {
    if (!isSending) onClose();
  };

  const choose = async (bot: Bot) => {
    const request = secondOpinionRequest(window.innerWidth, bot.id, opinion.question, language);
    if (!request) return;
    setSending('running');
    try {
      const target = await sendQuestion(bot, request.title);
      // Started before the branch because both modes need the bot list to learn of the new thread,
      // but only one of them waits for it.
      const refresh = engine.refreshBots();
      if (request.mode === 'split') {
        // The split opens at once from `target`. The empty handler keeps a failed refresh from
        // becoming an unhandled rejection.
        refresh.catch(() => {});
        onOpenInSplit(target);
      } else {
        // Selecting comes after the refresh, so that the engine's list is up to date when the main
        // chat switches to the new thread.
        await refresh;
        engine.selectThread(target.botId, target.threadId);
      }
      // `sending` stays 'running' after a success, so the rows remain locked until the parent
      // removes the picker.
      onClose();
    } catch {
      setSending('failed');
    }
  };

  return (
    <SheetLayer label={t('Второе мнение')} className="opinion-seq70" onClose={close}>
      <div data-opinion-picker-seq70="">
        <header className="opinion-seq70__head">
          <h2>{t('Кто ответит?')}</h2>
          <IconButton label={t('Закрыть')} disabled={isSending} onClick={close}>
            <X aria-hidden="true" />
          </IconButton>
        </header>
        <p className="opinion-seq70__hint">
          {t(
            'Тот же вопрос уйдёт выбранному боту в новом чате, и ответы можно будет сравнить рядом.',
          )}
        </p>
        <blockquote className="opinion-seq70__question">
          {quoteQuestion(opinion.question)}
        </blockquote>
        <div className="opinion-seq70__bots">
          {opinionBotOrder(bots, opinion.botId).map((bot) => (
            <Row
              key={bot.id}
              data-opinion-bot-seq70={bot.id}
              press={{ disabled: isSending, onClick: () => choose(bot) }}
              mark={<ChatMascot bot={bot} size={32} />}
              title={getUniqueBotName(bot, bots)}
              end={bot.id === opinion.botId && <small>{t('Тот же бот')}</small>}
            />
          ))}
        </div>
        <p className="opinion-seq70__status" role="status">
          {isSending && t('Отправляем…')}
        </p>
        {sending === 'failed' && <FormError>{t('Не отправилось. Попробуйте ещё раз.')}</FormError>}
      </div>
    </SheetLayer>
  );
}

import { slots } from '../slots';
import type { ChatParts } from './ChatParts';

type Parts = Pick<ChatParts, 'engine' | 'readiness' | 'view' | 'exits'>;

/** The sheet that lists the bot's models wherever it is, else the settings. */
function openBotModels({ engine, exits }: Pick<Parts, 'engine' | 'exits'>): void {
  const detail = { botId: engine.get().selectedBot?.id };
  const asking = new CustomEvent('tolva:open-bot-models', { detail, cancelable: true });
  // Whoever shows the sheet cancels the event.
  if (window.dispatchEvent(asking)) exits.get().onOpenSettings('ai');
}

/** The bot's models: the whole list, or the short sheet for a bot that runs on a sponsor's. */
export function openModelDialog(chat: Parts): void {
  const { readiness, view } = chat;
  const { isSponsored } = readiness.get();
  if (isSponsored && slots.MobileModelSheet) view.set({ modelSheet: 'overview' });
  else if (!isSponsored && slots.ModelFailoverModal) view.set({ isFailoverOpen: true });
  else openBotModels(chat);
}

/** The short choice of the model for this thread. */
export function openModelSheet(chat: Parts, page: 'overview' | 'model' = 'overview'): void {
  if (slots.MobileModelSheet) chat.view.set({ modelSheet: page });
  else openBotModels(chat);
}

import { tell } from '../../engine/pageEvents';
import { hasScreen } from '../../shell/screens/table';
import type { ChatParts } from '../ChatParts';

type Parts = Pick<ChatParts, 'engine' | 'readiness' | 'view'>;

/** The sheet that lists the bot's models wherever it is, else the settings. */
function openBotModels({ engine }: Pick<Parts, 'engine'>): void {
  const isUnanswered = tell('tolva:open-bot-models', { botId: engine.get().selectedBot?.id });
  if (isUnanswered) tell('tolva:open-settings', { tab: 'ai' });
}

/** The bot's models: the whole list, or the short sheet for a bot that runs on a sponsor's. */
export function openModelDialog(chat: Parts): void {
  const { readiness, view } = chat;
  const { isSponsored } = readiness.get();
  if (isSponsored && hasScreen('MobileModelSheet')) view.set({ modelSheet: 'overview' });
  else if (!isSponsored && hasScreen('ModelFailoverModal')) view.set({ isFailoverOpen: true });
  else openBotModels(chat);
}

/** The short choice of the model for this thread. */
export function openModelSheet(chat: Parts, page: 'overview' | 'model' = 'overview'): void {
  if (hasScreen('MobileModelSheet')) chat.view.set({ modelSheet: page });
  else openBotModels(chat);
}

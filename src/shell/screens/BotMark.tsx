import type { Bot } from '../../engine/records/types';
import { getDuplicateNameHints } from '../engineState/threads/duplicateBotNames';
import { useStore } from '../kit/useStore';
import { useWorkspace } from './useWorkspace';
import './BotMark.css';

interface BotMarkProps {
  bot: Pick<Bot, 'id' | 'shared' | 'description'>;
  /** Whether the bot's description is visible nearby. */
  isDescribed?: boolean;
}

/** A short text beside the name of a bot that tells it apart from other bots with the same name. */
export function BotMark({ bot, isDescribed = false }: BotMarkProps) {
  const { engine } = useWorkspace();
  const hint = useStore(engine, (state) => getDuplicateNameHints(state.bots).get(bot.id));
  // The name of the person who lends the bot is shown beside it anyway.
  if (!hint || bot.shared) return null;
  if (isDescribed && bot.description.startsWith(hint.replace('…', ''))) return null;
  return <small className="bot-mark">{hint}</small>;
}

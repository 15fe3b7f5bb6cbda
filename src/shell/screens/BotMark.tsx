import type { Bot } from '../../engine/records/types';
import { botMarks } from '../engineState/threads/botMarks';
import { useStore } from '../kit/useStore';
import { useWorkspace } from './useWorkspace';
import './BotMark.css';

interface BotMarkProps {
  bot: Pick<Bot, 'id' | 'shared' | 'description'>;
  /** Its description can be read below. */
  isDescribed?: boolean;
}

/** Stands beside the name of a bot that has a namesake, and says which of them it is. */
export function BotMark({ bot, isDescribed = false }: BotMarkProps) {
  const { engine } = useWorkspace();
  const mark = useStore(engine, (state) => botMarks(state.bots).get(bot.id));
  // Who has lent it stands beside it already.
  if (!mark || bot.shared) return null;
  if (isDescribed && bot.description.startsWith(mark.replace('…', ''))) return null;
  return <small className="bot-mark">{mark}</small>;
}

import { CorrectingInput } from '../../base/http/input';
import type { Workspace } from '../../context';
import { readBotSettings } from './botSettings';
import {
  type Bot,
  createBot,
  findMainBot,
  listBots,
  publishBot,
  requireBelowBotLimit,
  requireBot,
} from './bots';
import { isLentModel } from './lentModelId';

/** A bot that another bot proposes. `botId` is set once it exists. */
export interface ProposedBot {
  name: string;
  /** The bot reads this text before every answer. */
  description: string;
  botId?: string;
}

const COLORS = ['teal', 'purple', 'orange', 'blue', 'pink', 'green', 'cyan', 'red'];

/** Creates a bot with the same model as the bot that proposed it. */
export function createProposedBot(
  w: Workspace,
  proposerId: string,
  { name, description }: ProposedBot,
): Bot {
  const texts = readBotSettings(new CorrectingInput({ name, description }));
  requireBelowBotLimit(w);
  const proposerModel = requireBot(w, proposerId).settings.modelSelection;
  // A lent model may be used only by the bot to which it was lent.
  const modelSelection = isLentModel(proposerModel)
    ? (findMainBot(w)?.settings.modelSelection ?? proposerModel)
    : proposerModel;
  const usedColors = listBots(w).map(({ settings }) => settings.color);
  const color = COLORS.find((one) => !usedColors.includes(one)) ?? COLORS[0];
  const bot = createBot(w, { name, ...texts, color, modelSelection, approvalMode: 'ask' });
  publishBot(w, bot.id);
  return bot;
}

import type { Workspace } from '../../context';
import {
  type Bot,
  createBot,
  findBot,
  findMainBot,
  listBots,
  needRoomForBot,
  publishBot,
} from './bots';
import { isLentModel } from './lentModel';

/** A bot that another one proposes, and its id once it exists. */
export interface BotRequest {
  name: string;
  /** What it is for: it reads this before every answer. */
  description: string;
  botId?: string;
}

const COLORS = ['teal', 'purple', 'orange', 'blue', 'pink', 'green', 'cyan', 'red'];

/** Makes a bot that works with the same model as the one that was asked for it. */
export function makeBot(w: Workspace, askedId: string, { name, description }: BotRequest): Bot {
  needRoomForBot(w);
  const asked = findBot(w, askedId).settings.modelSelection;
  // What somebody lends is for the one bot alone.
  const modelSelection = isLentModel(asked)
    ? (findMainBot(w)?.settings.modelSelection ?? asked)
    : asked;
  const taken = listBots(w).map(({ settings }) => settings.color);
  const color = COLORS.find((one) => !taken.includes(one)) ?? COLORS[0];
  const bot = createBot(w, { name, description, color, modelSelection, approvalMode: 'ask' });
  publishBot(w, bot.id);
  return bot;
}

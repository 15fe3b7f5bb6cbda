import type { Workspace } from '../../context';
import { findBot, listBots } from '../../homes/bots/bots';
import { findThread } from '../../homes/threads/threads';
import type { ModelSelection } from '../../wire';
import { findOwnModel } from './leavePractice';
import { defaultModel } from './practice';

/** Where a bot speaks. */
export interface Place {
  w: Workspace;
  botId: string;
  threadId: string;
}

/** The model that answers in a thread: its own, else that of its bot. */
export const selectionOf = ({ w, botId, threadId }: Place): ModelSelection =>
  findThread(w, threadId).settings.modelSelection ?? findBot(w, botId).settings.modelSelection;

/** A new bot thinks with the model of the main one, and practises only for want of any. */
export function usualModel(w: Workspace): ModelSelection {
  const main = listBots(w).find(({ settings }) => settings.defaultBot);
  const model = main && selectionOf({ w, botId: main.id, threadId: main.threadId });
  const isReal = model && model.instanceId !== defaultModel.instanceId;
  return isReal ? model : (findOwnModel(w) ?? model ?? defaultModel);
}

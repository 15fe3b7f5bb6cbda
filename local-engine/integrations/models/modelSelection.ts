import type { Workspace } from '../../context';
import type { ModelSelection } from '../../wire';
import { listBots, requireBot } from '../../workspaces/bots/bots';
import { requireThread } from '../../workspaces/threads/threads';
import { practiceSelection } from './practice';
import { findConnectedModel } from './replacePracticeModel';

export interface BotThread {
  w: Workspace;
  botId: string;
  threadId: string;
}

/** Returns the model of a thread, or else that of its bot. */
export const modelSelectionOf = ({ w, botId, threadId }: BotThread): ModelSelection =>
  requireThread(w, threadId).settings.modelSelection ??
  requireBot(w, botId).settings.modelSelection;

/**
 * A new bot uses the model of the main bot. It gets the practice model only if no other is
 * connected.
 */
export function defaultModelForNewBot(w: Workspace): ModelSelection {
  const main = listBots(w).find(({ settings }) => settings.defaultBot);
  const model = main && modelSelectionOf({ w, botId: main.id, threadId: main.threadId });
  const isReal = model && model.instanceId !== practiceSelection.instanceId;
  return isReal ? model : (findConnectedModel(w) ?? model ?? practiceSelection);
}

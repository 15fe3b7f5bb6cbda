import type { Workspace } from '../context';
import type { ModelSelection } from '../wire';
import { findBot } from '../workspace/bots';
import { findThread } from '../workspace/threads';

interface Place {
  w: Workspace;
  botId: string;
  threadId: string;
}

/** The model that answers in a thread: its own, else that of its bot. */
export const selectionOf = ({ w, botId, threadId }: Place): ModelSelection =>
  findThread(w, threadId).settings.modelSelection ?? findBot(w, botId).settings.modelSelection;

import type { Workspace } from '../../context';
import { findBot } from '../../homes/bots/bots';
import { findThread } from '../../homes/threads/threads';
import type { ModelSelection } from '../../wire';

interface Place {
  w: Workspace;
  botId: string;
  threadId: string;
}

/** The model that answers in a thread: its own, else that of its bot. */
export const selectionOf = ({ w, botId, threadId }: Place): ModelSelection =>
  findThread(w, threadId).settings.modelSelection ?? findBot(w, botId).settings.modelSelection;

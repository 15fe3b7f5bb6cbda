import { createContext, useContext } from 'react';
import type { Attachments, ComposerParts, MarkupTarget, Sending } from '../composer';
import type { Store } from '../engine/store';
import type { DelegationExchange } from './activity/delegation/useDelegationJobs';
import type { FeedControl } from './feed/feedControl';
import type { Readiness } from './readiness/types';

/** What the chat screen shows besides the conversation. */
export interface ChatView {
  /** The message whose text is being edited; one at a time. */
  editingId: string | null;
  isReadOnly: boolean;
  modelSheet: 'overview' | 'model' | null;
  isFailoverOpen: boolean;
  isTeachOpen: boolean;
  /** "Later" was the answer to the offer to connect an AI. */
  isProviderPutOff: boolean;
  markup: MarkupTarget | null;
  /** What other bots do for the selected thread. */
  exchanges: DelegationExchange[];
}

/** The stores and verbs of one chat screen. Neither the object nor its members ever change. */
export interface ChatParts extends ComposerParts {
  feed: FeedControl;
  readiness: Readiness;
  view: Store<ChatView>;
  attachments: Attachments;
  sending: Sending;
}

export const ChatContext = createContext<ChatParts | null>(null);

export function useChat(): ChatParts {
  const parts = useContext(ChatContext);
  if (!parts) throw new Error('Only the chat screen shows this component.');
  return parts;
}

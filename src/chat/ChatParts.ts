import { createContext, useContext } from 'react';
import type { Attachments, ComposerParts, MarkupTarget, Sending } from '../composer';
import type { Store } from '../engine/store';
import type { DelegationExchange } from './activity/delegation/useDelegationJobs';
import type { FeedControl } from './feed/feedControl';
import type { Readiness } from './readiness/types';

/** The state of the chat screen that does not belong to the messages. */
export interface ChatView {
  /** The message whose text is being edited. */
  editingId: string | null;
  isReadOnly: boolean;
  modelSheet: 'overview' | 'model' | null;
  isFailoverOpen: boolean;
  isTeachOpen: boolean;
  /** The user has answered "Later" to the offer to connect an AI provider. */
  isProviderOfferPostponed: boolean;
  markup: MarkupTarget | null;
  /** The work that other bots do for the selected thread. */
  exchanges: DelegationExchange[];
}

/**
 * The stores and actions of one chat screen. The object and its members never change, so reading
 * them causes no render.
 */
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
  if (!parts) throw new Error('useChat() works only inside the chat screen.');
  return parts;
}

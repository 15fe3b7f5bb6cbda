import { createContext, useContext } from 'react';
import type { Attachments, ComposerParts, MarkupTarget, Sending } from '../../composer';
import type { Store } from '../../engine/store';
import type { DelegationExchange } from '../activity/delegation/useDelegationJobs';
import type { FeedControl } from '../feed/feedControl';
import type { Readiness } from '../readiness/types';

/** What the chat screen shows besides the conversation. */
export interface ChatView {
  /** The message whose text is being edited; one at a time. */
  editingId: string | null;
  isReadOnly: boolean;
  modelSheet: 'overview' | 'model' | null;
  isFailoverOpen: boolean;
  isTeachOpen: boolean;
  markup: MarkupTarget | null;
  /** What other bots do for the selected thread. */
  exchanges: DelegationExchange[];
}

/** Ways out of the chat. One that is absent leads nowhere: leave out its control. */
export interface ChatExits {
  onConnectAI: () => void;
  onOpenSettings: (tab?: string) => void;
  onOpenTools?: () => void;
  onOpenApps?: () => void;
  onOpenSkills?: () => void;
  onOpenSearch?: () => void;
  onOpenInbox?: () => void;
  onOpenLiveScreen?: () => void;
  onOpenProfile?: () => void;
}

/** The stores and verbs of one chat screen. Neither the object nor its members ever change. */
export interface ChatParts extends ComposerParts {
  feed: FeedControl;
  readiness: Readiness;
  view: Store<ChatView>;
  attachments: Attachments;
  sending: Sending;
  exits: { get(): ChatExits };
}

export const ChatContext = createContext<ChatParts | null>(null);

export function useChat(): ChatParts {
  const parts = useContext(ChatContext);
  if (!parts) throw new Error('Only the chat screen shows this component.');
  return parts;
}

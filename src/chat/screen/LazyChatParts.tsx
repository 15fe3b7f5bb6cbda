import { useEffect } from 'react';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { useStore } from '../../shell/kit/useStore';
import { useDelegationJobs } from '../activity/delegation/useDelegationJobs';
import { useChat } from '../ChatParts';
import { ChatImageLightbox } from '../media/ChatImageLightbox';
import { ChatFindBar } from '../tools/find/ChatFindBar';
import { askAboutText } from './askAboutText';

const AskPill = lazyNamed(() => import('../tools/messages/AskPill'), 'AskPill');
const TocRail = lazyNamed(() => import('../tools/outline/TocRail'), 'TocRail');

/** Keeps the list of running delegations up to date while the chat is visible. */
export function DelegationTracker() {
  const { engine, view } = useChat();
  const exchanges = useDelegationJobs(engine);
  useEffect(() => view.set({ exchanges }), [view, exchanges]);
  return null;
}

/**
 * The search in the conversation and the image viewer. Other parts of the client open them with
 * page events. Events that were sent before they mounted are repeated.
 */
export function FindAndLightbox() {
  const { engine, feed } = useChat();
  const messages = useStore(engine, (state) => state.selectedMessages);
  const threadId = useStore(engine, (state) => state.selection?.threadId) ?? '';
  return (
    <>
      <ChatFindBar messages={messages} threadId={threadId} />
      <ChatImageLightbox feedRef={feed.ref} />
    </>
  );
}

export function AskAboutSelection() {
  const chat = useChat();
  const isReadOnly = useStore(chat.view, (state) => state.isReadOnly);
  return isReadOnly ? null : (
    <AskPill feedRef={chat.feed.ref} onAsk={(quote) => askAboutText(chat, quote)} />
  );
}

export function TableOfContents() {
  const { engine, feed } = useChat();
  const messages = useStore(engine, (state) => state.selectedMessages);
  return <TocRail messages={messages} feedRef={feed.ref} />;
}

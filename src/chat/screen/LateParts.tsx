/*
 * Connects parts that accompany the feed to the chat's stores. Each component here takes what it
 * needs from `useChat`, and those that work on the displayed messages get `feed.ref` to reach the
 * feed's element. `Delegation` draws nothing and only copies its result into the `view` store.
 */
import { useEffect } from 'react';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { useStore } from '../../shell/kit/useStore';
import { useDelegationJobs } from '../activity/delegation/useDelegationJobs';
import { useChat } from '../ChatParts';
import { ChatImageLightbox } from '../media/ChatImageLightbox';
import { ChatFindBar } from '../tools/find/ChatFindBar';
import { askAbout } from './askAbout';

/**
 * Both parts can suspend while they load, and there is no boundary here, so the component that
 * shows them has to provide one.
 */
const AskPill = lazyNamed(() => import('../tools/messages/AskPill'), 'AskPill');
const TocRail = lazyNamed(() => import('../tools/outline/TocRail'), 'TocRail');

/** Follows the work of other bots for as long as the chat is on screen. */
export function Delegation() {
  const { engine, view } = useChat();
  const exchanges = useDelegationJobs(engine);
  // Writes after rendering, because a store must not change while React renders its readers.
  // `Delegation` does not read `view` itself, so this write does not make it render again.
  useEffect(() => view.set({ exchanges }), [view, exchanges]);
  return null;
}

/** Both listen from their first moment: what was asked of them before is repeated then. */
export function FindAndLightbox() {
  const { engine, feed } = useChat();
  const messages = useStore(engine, (state) => state.selectedMessages);
  // The find bar stays mounted without a selected thread, so it gets an empty string instead of
  // `undefined`.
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
  // In read-only mode the pill is not rendered, so nothing asks for its module either.
  return isReadOnly ? null : (
    <AskPill feedRef={chat.feed.ref} onAsk={(asked) => askAbout(chat, asked)} />
  );
}

export function Contents() {
  const { engine, feed } = useChat();
  const messages = useStore(engine, (state) => state.selectedMessages);
  return <TocRail messages={messages} feedRef={feed.ref} />;
}

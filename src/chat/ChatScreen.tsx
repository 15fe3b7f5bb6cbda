/*
 * Puts the chat screen together and starts the work that accompanies it. `ChatScreen` creates the
 * chat parts and hands them down through `ChatContext`, from which `Conversation` and its children
 * read them with `useChat`. The header, feed and composer are imported directly, while less urgent
 * parts are loaded lazily, most of them only after the conversation has settled. Three effects tie
 * late features, draft saving and composer focus to the same parts.
 */
import { Suspense, useEffect, useMemo, useState } from 'react';
import { focusComposerOnDesktop } from '../composer';
import { persistDrafts } from '../composer/drafts/persistDrafts';
import { startAfterFirstScreen } from '../engine/loading/firstScreen';
import { loadWithRetry } from '../engine/loading/loadWithRetry';
import type { EngineState } from '../shell/engineState/types';
import { lazyNamed } from '../shell/kit/lazyNamed';
import { useStore } from '../shell/kit/useStore';
import { Screen } from '../shell/screens/Screen';
import { useWorkspace } from '../shell/screens/useWorkspace';
import { ChatContext, useChat } from './ChatParts';
import { ChatFeed } from './feed/ChatFeed';
import { ChatBanners } from './screen/ChatBanners';
import { ChatFrame } from './screen/ChatFrame';
import { ChatHeader } from './screen/ChatHeader';
import { ComposerArea } from './screen/ComposerArea';
import { useChatParts } from './screen/useChatParts';

/**
 * Turns true shortly after the conversation has loaded, when the browser has time for less
 * important parts.
 */
function useIsSettled(engine: EngineState): boolean {
  const isLoading = useStore(engine, (state) => state.loading);
  const [isSettled, setIsSettled] = useState(false);
  useEffect(() => {
    // Once settled, it stays so: opening another thread later does not remove the late parts
    // again.
    if (isLoading || isSettled) return;
    // If loading starts again within the 300 ms, the cleanup stops the timer and the wait begins
    // anew.
    const timer = setTimeout(() => setIsSettled(true), 300);
    return () => clearTimeout(timer);
  }, [isLoading, isSettled]);
  return isSettled;
}

/** Focuses the composer when a thread is opened on a device with a keyboard. */
function focusComposerOnOpen(engine: Pick<EngineState, 'get' | 'subscribe'>): () => void {
  // Starts as undefined, the same value as when no thread is selected, so a screen without a
  // thread takes no focus.
  let openId: string | undefined;
  const handleChange = () => {
    const threadId = engine.get().selection?.threadId;
    // The engine also reports changes that have nothing to do with the selection. Without this
    // check, each of them could pull the focus back to the composer.
    if (threadId === openId) return;
    openId = threadId;
    if (threadId) focusComposerOnDesktop();
  };
  // The thread may be open before the subscription starts, and then no change would report it.
  handleChange();
  return engine.subscribe(handleChange);
}

/**
 * Shared by three components, so they come from one module and one download.
 */
const loadLateParts = () => import('./screen/LazyChatParts');
const AskAboutSelection = lazyNamed(loadLateParts, 'AskAboutSelection');
const ChatDialogs = lazyNamed(() => import('./screen/ChatDialogs'), 'ChatDialogs');
const Announcer = lazyNamed(() => import('./screen/Announcer'), 'Announcer');
const TableOfContents = lazyNamed(loadLateParts, 'TableOfContents');
const DelegationTracker = lazyNamed(loadLateParts, 'DelegationTracker');
const loadingEvents = ['tolva:find-in-chat-590', 'tolva:lightbox-seq62'] as const;

/**
 * Each lazy part sits in a `Suspense` with an empty fallback, so waiting for it never hides the
 * feed or the composer. `Announcer` does not wait for the settled state.
 */
function Conversation() {
  const { engine } = useChat();
  const isSettled = useIsSettled(engine);
  return (
    <>
      <ChatHeader />
      <Screen name="FindAndLightbox" as="background" opensOn={loadingEvents} />
      <ChatBanners />
      <Suspense fallback={null}>{isSettled && <AskAboutSelection />}</Suspense>
      <ChatFeed />
      <ComposerArea />
      {isSettled && (
        <Suspense fallback={null}>
          <TableOfContents />
          <ChatDialogs />
          <DelegationTracker />
        </Suspense>
      )}
      <Suspense fallback={null}>
        <Announcer />
      </Suspense>
    </>
  );
}

/** The conversation with a bot in one thread. */
export function ChatScreen() {
  const { engine, workspaceStore } = useWorkspace();
  const parts = useChatParts(engine, workspaceStore);
  useEffect(
    () =>
      startAfterFirstScreen(async () => {
        const load = () => import('./screen/lazyChatEffects');
        return (await loadWithRetry(load)).startLazyChatEffects(parts);
      }),
    [parts],
  );
  useEffect(() => persistDrafts(parts.engine, parts.composer), [parts]);
  useEffect(() => focusComposerOnOpen(parts.engine), [parts]);
  // The empty dependency list keeps the same element, so a render of `ChatScreen` alone does not
  // render the conversation again. This works because nothing is passed as props: the parts come
  // from the context.
  const screen = useMemo(
    () => (
      <ChatFrame>
        <Conversation />
      </ChatFrame>
    ),
    [],
  );
  return <ChatContext value={parts}>{screen}</ChatContext>;
}

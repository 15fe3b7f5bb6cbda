import { Suspense, useEffect, useMemo } from 'react';
import { startAfterFirstScreen } from '../engine/loading/firstScreen';
import { loadWithRetry } from '../engine/loading/loadWithRetry';
import { lazyNamed } from '../shell/kit/lazyNamed';
import { Screen } from '../shell/screens/Screen';
import { useWorkspace } from '../shell/screens/useWorkspace';
import { ChatContext, useChat } from './ChatParts';
import { ChatFeed } from './feed/ChatFeed';
import { ChatBanners } from './screen/ChatBanners';
import { ChatFrame } from './screen/ChatFrame';
import { ChatHeader } from './screen/ChatHeader';
import { ComposerArea } from './screen/ComposerArea';
import { focusOpenThread } from './screen/focusOpenThread';
import { keepDrafts } from './screen/keepDrafts';
import { useChatParts } from './screen/useChatParts';
import { useIsSettled } from './screen/useIsSettled';

const late = () => import('./screen/LateParts');
const AskAboutSelection = lazyNamed(late, 'AskAboutSelection');
const ChatWindows = lazyNamed(() => import('./screen/ChatWindows'), 'ChatWindows');
const Announcer = lazyNamed(() => import('./screen/Announcer'), 'Announcer');
const Contents = lazyNamed(late, 'Contents');
const Delegation = lazyNamed(late, 'Delegation');
const lateEvents = ['tolva:find-in-chat-590', 'tolva:lightbox-seq62'] as const;

function Conversation() {
  const { engine } = useChat();
  const isSettled = useIsSettled(engine);
  return (
    <>
      <ChatHeader />
      <Screen name="FindAndLightbox" as="background" opensOn={lateEvents} />
      <ChatBanners />
      <Suspense fallback={null}>{isSettled && <AskAboutSelection />}</Suspense>
      <ChatFeed />
      <ComposerArea />
      {isSettled && (
        <Suspense fallback={null}>
          <Contents />
          <ChatWindows />
          <Delegation />
        </Suspense>
      )}
      <Suspense fallback={null}>
        <Announcer />
      </Suspense>
    </>
  );
}

/** One thread of one bot: the place where the user talks to bots. */
export function ChatScreen() {
  const { engine, workspaceStore } = useWorkspace();
  const parts = useChatParts(engine, workspaceStore);
  useEffect(
    () =>
      startAfterFirstScreen(async () => {
        const load = () => import('./screen/lateEffects');
        return (await loadWithRetry(load)).startLateEffects(parts);
      }),
    [parts],
  );
  useEffect(() => keepDrafts(parts.engine, parts.composer), [parts]);
  useEffect(() => focusOpenThread(parts.engine), [parts]);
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

/*
 * Connects the find bar to the thread search: its open state and focus, the page events and the
 * time at which a search runs. Typing or new messages start a delayed search, while a change of
 * the drawn messages searches at once. The search may ask for another message through a page
 * event, and the window change that follows leads back to it. Closing the bar, or removing it,
 * ends the search and clears the highlights.
 */
import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { emitPageEvent, onPageEvents } from '../../../engine/pageEvents';
import type { Message } from '../../../engine/records/types';
import { restoreFocus } from '../../../shell/kit/restoreFocus';
import { useBack } from '../../../shell/kit/useBack';
import { createThreadFind } from './createThreadFind';

/**
 * Lets the typed character appear before the search starts, which may have to render other
 * messages.
 */
const SEARCH_DELAY_MS = 60;

/**
 * The feed renders synchronously for this event, which React does not allow during another
 * render.
 */
const reveal = (id: string) =>
  queueMicrotask(() => emitPageEvent('tolva:reveal-message-seq62', { id }));

function useOpenState(threadId: string) {
  const [isOpen, setIsOpen] = useState(false);
  const [openCount, setOpenCount] = useState(0);
  const [query, setQuery] = useState('');
  const [lastThreadId, setLastThreadId] = useState(threadId);
  const input = useRef<HTMLInputElement>(null);
  const opener = useRef<Element | null>(null);

  // Closes the bar before the new thread renders for the first time.
  if (threadId !== lastThreadId) {
    // Setting state during rendering makes React render again at once, before any children see the
    // old query with the new thread.
    setLastThreadId(threadId);
    setIsOpen(false);
    setQuery('');
  }

  const open = () => {
    // Only the first opening stores the focused element. When the bar is already open, that
    // element may be its own input, and closing could not return the focus.
    if (!isOpen) opener.current = document.activeElement;
    setIsOpen(true);
    // The count changes with every request, so asking again for an open bar focuses and selects
    // the input once more.
    setOpenCount(openCount + 1);
  };
  const close = () => {
    setIsOpen(false);
    setQuery('');
    restoreFocus(opener.current);
  };

  useEffect(() => {
    // Zero means that the bar was never opened, so mounting it does not take the focus.
    if (openCount === 0) return;
    input.current?.focus();
    input.current?.select();
  }, [openCount]);

  return { isOpen, query, setQuery, input, open, close };
}

/** State and behaviour of the find bar. */
export function useFindBar(messages: Message[], threadId: string) {
  const bar = useOpenState(threadId);
  const { isOpen, query, open, close } = bar;
  useBack(isOpen ? close : null);
  const [find] = useState(() => createThreadFind(reveal));

  const latest = useRef({ open, search: () => {} });
  // Has no dependency list, so it runs after every render. The event handlers below subscribe once
  // and still use the current query and messages.
  useLayoutEffect(() => {
    latest.current = { open, search: () => isOpen && find.search(query, messages) };
  });

  useEffect(() => {
    const unsubscribe = onPageEvents({
      'tolva:find-in-chat-590': () => latest.current.open(),
      'tolva:window-changed-seq62': () => latest.current.search(),
    });
    return () => {
      unsubscribe();
      find.end();
    };
  }, [find]);

  useEffect(() => {
    // Also runs on mount, when keepEarlyFind may answer with a find request made earlier. Effects
    // run in their order here, so the subscription above has to come first.
    emitPageEvent('tolva:find-open-seq62', { open: isOpen });
    if (!isOpen) find.end();
  }, [isOpen, find]);

  useEffect(() => {
    if (!isOpen) return;
    // Each change cancels the waiting timer, so quickly typed letters lead to one search.
    const timer = setTimeout(() => find.search(query, messages), SEARCH_DELAY_MS);
    return () => clearTimeout(timer);
  }, [isOpen, query, messages, find]);

  return { ...bar, find };
}

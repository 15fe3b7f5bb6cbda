import { useEffect, useLayoutEffect, useRef, useState } from 'react';
import { emitPageEvent, onPageEvents } from '../../../engine/pageEvents';
import type { Message } from '../../../engine/records/types';
import { restoreFocus } from '../../../shell/kit/restoreFocus';
import { useBack } from '../../../shell/kit/useBack';
import { createThreadFind } from './threadFind';

/** A letter shows before the search begins, which may have to draw another part of the thread. */
const pauseMs = 60;

/** The feed may draw at once, which it cannot while something else is being drawn. */
const reveal = (id: string) =>
  queueMicrotask(() => emitPageEvent('tolva:reveal-message-seq62', { id }));

function useOpenState(threadId: string) {
  const [isOpen, setIsOpen] = useState(false);
  const [openings, setOpenings] = useState(0);
  const [query, setQuery] = useState('');
  const [lastThreadId, setLastThreadId] = useState(threadId);
  const input = useRef<HTMLInputElement>(null);
  const opener = useRef<Element | null>(null);

  // Another thread begins with a closed bar, before it is drawn for the first time.
  if (threadId !== lastThreadId) {
    setLastThreadId(threadId);
    setIsOpen(false);
    setQuery('');
  }

  const open = () => {
    if (!isOpen) opener.current = document.activeElement;
    setIsOpen(true);
    setOpenings(openings + 1);
  };
  const close = () => {
    setIsOpen(false);
    setQuery('');
    restoreFocus(opener.current);
  };

  useEffect(() => {
    if (openings === 0) return;
    input.current?.focus();
    input.current?.select();
  }, [openings]);

  return { isOpen, query, setQuery, input, open, close };
}

/** Everything that the find bar does; the component only draws it. */
export function useFindBar(messages: Message[], threadId: string) {
  const bar = useOpenState(threadId);
  const { isOpen, query, open, close } = bar;
  useBack(isOpen ? close : null);
  const [find] = useState(() => createThreadFind(reveal));

  const latest = useRef({ open, search: () => {} });
  useLayoutEffect(() => {
    latest.current = { open, search: () => isOpen && find.search(query, messages) };
  });

  useEffect(() => {
    const stopHearing = onPageEvents({
      'tolva:find-in-chat-590': () => latest.current.open(),
      'tolva:window-changed-seq62': () => latest.current.search(),
    });
    return () => {
      stopHearing();
      find.end();
    };
  }, [find]);

  useEffect(() => {
    emitPageEvent('tolva:find-open-seq62', { open: isOpen });
    if (!isOpen) find.end();
  }, [isOpen, find]);

  useEffect(() => {
    if (!isOpen) return;
    const timer = setTimeout(() => find.search(query, messages), pauseMs);
    return () => clearTimeout(timer);
  }, [isOpen, query, messages, find]);

  return { ...bar, find };
}

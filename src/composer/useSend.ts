import { useEffect, useState } from 'react';
import { addLazyMethods, callLazily, createLazyPart } from '../engine/loading/lazyPart';
import { laterParts } from './laterParts';
import type { Attachments, ComposerParts, Pressed, Sending } from './types';

/** The part that sends may come a while after the press, and the user goes on writing. */
function readPressed({ engine, composer }: ComposerParts): Pressed | undefined {
  const { selection } = engine.get();
  return selection
    ? { ...selection, draft: composer.get().drafts[selection.threadId] ?? '' }
    : undefined;
}

export function useSend(parts: ComposerParts, _attachments: Attachments): Sending {
  const [{ sending, screen }] = useState(() => {
    const screen = { isShown: true };
    const isShown = () => screen.isShown;
    const part = createLazyPart(laterParts, ({ createSending }) => createSending(parts, isShown));
    const submit = (pressed = readPressed(parts)) =>
      callLazily(part, 'submit', [pressed]) as Promise<void>;
    return { screen, sending: addLazyMethods({ submit }, part) };
  });
  useEffect(() => {
    screen.isShown = true;
    return () => {
      screen.isShown = false;
    };
  }, [screen]);
  return sending;
}

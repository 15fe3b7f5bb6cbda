import { useEffect, useState } from 'react';
import { addLazyMethods, callLazily, createLazyPart } from '../engine/loading/lazyPart';
import { lazyComposerModule } from './lazyComposerModule';
import type { Attachments, ComposerParts, Sending, SubmittedDraft } from './types';

/**
 * Reads the draft when the user presses Enter. The code that sends it may load later, while the
 * user continues to type.
 */
function readSubmittedDraft({ engine, composer }: ComposerParts): SubmittedDraft | undefined {
  const { selection } = engine.get();
  return selection
    ? { ...selection, draft: composer.get().drafts[selection.threadId] ?? '' }
    : undefined;
}

export function useSend(parts: ComposerParts, _attachments: Attachments): Sending {
  const [{ sending, screen }] = useState(() => {
    const screen = { isShown: true };
    const isShown = () => screen.isShown;
    const part = createLazyPart(lazyComposerModule, ({ createSending }) =>
      createSending(parts, isShown),
    );
    const submit = (submitted = readSubmittedDraft(parts)) =>
      callLazily(part, 'submit', [submitted]) as Promise<void>;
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

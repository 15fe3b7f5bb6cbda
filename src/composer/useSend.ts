import { useEffect, useState } from 'react';
import { addLazyMethods, callLazily, createLazyPart } from '../engine/loading/lazyPart';
import { loadOnce } from '../engine/loading/loadOnce';
import type { Attachments, ComposerParts, Sending, SubmittedDraft } from './types';

/**
 * Loads the code for sending, attachments and the outbox on demand. The text field works before
 * it is loaded.
 */
export const lazyComposerModule = loadOnce(() => import('./composerModule'));

export function useAttachments(parts: ComposerParts): Attachments {
  const [attachments] = useState(() =>
    addLazyMethods(
      {},
      createLazyPart(lazyComposerModule, ({ createAttachments }) => createAttachments(parts)),
    ),
  );
  return attachments;
}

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

export function useSend(parts: ComposerParts): Sending {
  const [{ sending, screen }] = useState(() => {
    const screen = { isShown: true };
    const isShown = () => screen.isShown;
    const part = createLazyPart(lazyComposerModule, ({ createSending }) =>
      createSending(parts, isShown),
    );
    const submit = (submitted = readSubmittedDraft(parts)) =>
      callLazily(part, (loaded) => loaded.submit(submitted));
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

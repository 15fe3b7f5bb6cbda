/*
 * Builds the attachment functions once per mounted component, in a state initializer, so later
 * renders return the same object and ignore a different `parts`.
 */
import { useState } from 'react';
import { addLazyMethods, createLazyPart } from '../engine/loading/lazyPart';
import { lazyComposerModule } from './lazyComposerModule';
import type { Attachments, ComposerParts } from './types';

export function useAttachments(parts: ComposerParts): Attachments {
  const [attachments] = useState(() =>
    addLazyMethods(
      {},
      createLazyPart(lazyComposerModule, ({ createAttachments }) => createAttachments(parts)),
    ),
  );
  return attachments;
}

import { useState } from 'react';
import { addLazyMethods, createLazyPart } from '../engine/loading/lazyPart';
import { laterParts } from './laterParts';
import type { Attachments, ComposerParts } from './types';

export function useAttachments(parts: ComposerParts): Attachments {
  const [attachments] = useState(() =>
    addLazyMethods(
      {},
      createLazyPart(laterParts, ({ createAttachments }) => createAttachments(parts)),
    ),
  );
  return attachments;
}

import { useState } from 'react';
import { addLaterVerbs, laterPart } from '../engine/loading/laterPart';
import { laterParts } from './laterParts';
import type { Attachments, ComposerParts } from './types';

export function useAttachments(parts: ComposerParts): Attachments {
  const [attachments] = useState(() =>
    addLaterVerbs(
      {},
      laterPart(laterParts, ({ createAttachments }) => createAttachments(parts)),
    ),
  );
  return attachments;
}

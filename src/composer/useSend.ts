import { useEffect, useState } from 'react';
import { addLaterVerbs, laterPart } from '../engine/loading/laterPart';
import { laterParts } from './laterParts';
import type { Attachments, ComposerParts, Sending } from './types';

export function useSend(parts: ComposerParts, _attachments: Attachments): Sending {
  const [{ sending, screen }] = useState(() => {
    const screen = { isShown: true };
    const isShown = () => screen.isShown;
    const part = laterPart(laterParts, ({ createSending }) => createSending(parts, isShown));
    return { screen, sending: addLaterVerbs({}, part) };
  });
  useEffect(() => {
    screen.isShown = true;
    return () => {
      screen.isShown = false;
    };
  }, [screen]);
  return sending;
}

import { useEffect, useState } from 'react';
import { createSending } from './createSending';
import type { Attachments, ComposerParts, Sending } from './types';

export function useSend(parts: ComposerParts, _attachments: Attachments): Sending {
  const [{ sending, screen }] = useState(() => {
    const screen = { isShown: true };
    return { screen, sending: createSending(parts, () => screen.isShown) };
  });
  useEffect(() => {
    screen.isShown = true;
    return () => {
      screen.isShown = false;
    };
  }, [screen]);
  return sending;
}

import { useState } from 'react';
import { onUserSignOut } from '../../engine/pageEvents';

/** What was typed and not sent outlives its window, by the form. */
const unsent = new Map<string, string>();
onUserSignOut(() => unsent.clear());

export function useUnsent(form: string) {
  const [text, setText] = useState(() => unsent.get(form) ?? '');
  const type = (next: string) => {
    unsent.set(form, next);
    setText(next);
  };
  return {
    text,
    type,
    /** What has been typed since stays. */
    forget: (sent: string) => unsent.get(form) === sent && type(''),
  };
}

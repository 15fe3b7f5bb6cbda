import { useState } from 'react';
import { onUserSignOut } from '../../engine/pageEvents';

/** The unsent texts, by the name of their form. They are kept when the form is closed. */
const drafts = new Map<string, string>();
onUserSignOut(() => drafts.clear());

export function useDraft(form: string) {
  const [text, setText] = useState(() => drafts.get(form) ?? '');
  const type = (next: string) => {
    drafts.set(form, next);
    setText(next);
  };
  return {
    text,
    type,
    /** Clears the draft, unless the user has changed it since it was sent. */
    clearSent: (sent: string) => drafts.get(form) === sent && type(''),
  };
}

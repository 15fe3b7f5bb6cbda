/*
 * Swaps the name button for the rename form while the user edits.
 */
import { useState } from 'react';
import type { Bot } from '../../../engine/records/types';
import { BotNameForm } from './BotNameForm';
import { NameButton } from './NameButton';

/** The bot's name, which can be edited in place. */
export function BotName({ bot }: { bot: Bot }) {
  // Null means never edited, so the button takes no focus at first. False, set on closing, gives
  // the focus back to it.
  const [isEditing, setEditing] = useState<boolean | null>(null);
  if (isEditing) return <BotNameForm bot={bot} onClose={() => setEditing(false)} />;
  return (
    <h2>
      <NameButton bot={bot} autoFocus={isEditing === false} onClick={() => setEditing(true)} />
    </h2>
  );
}

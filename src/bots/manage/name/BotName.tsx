import { useState } from 'react';
import type { Bot } from '../../../engine/records/types';
import { BotNameForm } from './BotNameForm';
import { NameButton } from './NameButton';

/** A bot's name below its face. A press on it changes it there. */
export function BotName({ bot }: { bot: Bot }) {
  const [isEditing, setEditing] = useState<boolean | null>(null);
  if (isEditing) return <BotNameForm bot={bot} onClose={() => setEditing(false)} />;
  return (
    <h2>
      <NameButton bot={bot} autoFocus={isEditing === false} onClick={() => setEditing(true)} />
    </h2>
  );
}

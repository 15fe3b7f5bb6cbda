import { watchPress } from '../../shell/kit/watchPress';
import type { ChatParts } from '../ChatParts';
import { listenToChatEvents } from './chatEvents';
import { keepFiles } from './keepFiles';

/** What runs beside the chat as soon as the conversation can be read. Returns the end of it. */
export function startLateEffects(parts: ChatParts): () => void {
  const ends = [listenToChatEvents(parts), keepFiles(parts), parts.feed.holdPressed(watchPress)];
  return () => {
    for (const end of ends) end();
  };
}

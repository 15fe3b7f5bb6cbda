import { trackPress } from '../../shell/kit/trackPress';
import type { ChatParts } from '../ChatParts';
import { listenToChatEvents } from './chatEvents';
import { keepFiles } from './keepFiles';

/** What runs beside the chat as soon as the conversation can be read. Returns the end of it. */
export function startLateEffects(parts: ChatParts): () => void {
  const ends = [listenToChatEvents(parts), keepFiles(parts), parts.feed.holdPressed(trackPress)];
  return () => {
    for (const end of ends) end();
  };
}

import { isOpenTool } from '../tools/guestHome';
import type { Script } from '../turn/turn';

/** What the practice bot does as a model would with a tool, and only where a model is given that tool:
 * a lent bot learns nothing of the rest of its guest's home. */
export const withTool =
  (tool: string, play: Script): Script =>
  async (turn) =>
    isOpenTool(turn, tool)
      ? play(turn)
      : { text: 'I am lent to you, so I know nothing of your other bots. Ask one of your own.' };

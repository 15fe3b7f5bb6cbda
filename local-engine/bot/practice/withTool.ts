import { canUseTool } from '../tools/guestAccess';
import type { TurnHandler } from '../turn/turn';

/**
 * Wraps a handler that does what a model would do with a tool. It only runs if a model would have
 * that tool here: a lent bot must not reveal other data of its guest.
 */
export const withTool =
  (tool: string, handler: TurnHandler): TurnHandler =>
  async (turn) =>
    canUseTool(turn, tool)
      ? handler(turn)
      : { text: "I'm only on loan to you, so I don't know your other bots. Ask one of your own." };

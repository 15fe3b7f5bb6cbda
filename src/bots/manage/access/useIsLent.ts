import { isSharedBot } from '../../../engine/sharedBots';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';

/** True if the bot belongs to another user. */
export const useIsLent = (botId: string): boolean =>
  useStore(useWorkspace().engine, ({ bots }) =>
    bots.some((bot) => bot.id === botId && isSharedBot(bot)),
  );

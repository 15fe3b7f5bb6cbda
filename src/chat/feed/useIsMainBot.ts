/*
 * Tells whether the selected bot is the main one; without a selection it is false.
 */
import { mainBotId } from '../../bots/mainBot';
import { useStore } from '../../shell/kit/useStore';
import { useChat } from '../ChatParts';

export const useIsMainBot = (): boolean =>
  useStore(
    useChat().engine,
    ({ selectedBot, bots }) => selectedBot !== null && selectedBot.id === mainBotId(bots),
  );

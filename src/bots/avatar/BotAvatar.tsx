/*
 * Joins a bot's stored look with its live state and hands both to the mascot renderer.
 */
import type { Bot } from '../../engine/records/types';
import type { BotActivity } from './looks/botMascotState';
import type { PackId } from './looks/catalogue';
import { useBotLook } from './looks/lookStore';
import { MascotAvatar } from './MascotAvatar';
import { useMascotState } from './useMascotState';
import './preloadedPictures';

export interface BotAvatarProps {
  bot: Pick<Bot, 'id' | 'name' | 'color'> & BotActivity;
  size?: number | undefined;
  title?: string | undefined;
  className?: string | undefined;
  ring?: boolean | undefined;
  packId?: PackId | undefined;
}

/** Shows a bot with the look chosen on this device and its current activity. */
export function BotAvatar({ bot, ...rest }: BotAvatarProps) {
  const state = useMascotState(bot);
  // The order of the spreads matters: the caller's properties replace those of the look, and the
  // state and test id come last. The state 'specialist' is shown as 'working' here.
  return (
    <MascotAvatar
      {...useBotLook(bot)}
      {...rest}
      state={state === 'specialist' ? 'working' : state}
      testId={`mascot-${bot.id}`}
    />
  );
}

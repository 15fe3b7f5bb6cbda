import type { Bot } from '../../engine/records/types';
import type { PackId } from './looks/catalogue';
import type { BotActivity } from './looks/liveState';
import { useBotLook } from './looks/lookStore';
import { MascotAvatar } from './MascotAvatar';
import { useLiveState } from './useLiveState';
import './earlyPictures';

export interface BotAvatarProps {
  bot: Pick<Bot, 'id' | 'name' | 'color'> & BotActivity;
  size?: number | undefined;
  title?: string | undefined;
  className?: string | undefined;
  ring?: boolean | undefined;
  packId?: PackId | undefined;
}

/** A bot as it looks on this device, doing what it does right now. */
export function BotAvatar({ bot, ...rest }: BotAvatarProps) {
  const state = useLiveState(bot);
  return (
    <MascotAvatar
      {...useBotLook(bot)}
      {...rest}
      state={state === 'specialist' ? 'working' : state}
      testId={`mascot-${bot.id}`}
    />
  );
}

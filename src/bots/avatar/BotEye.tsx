/*
 * Draws a bot's eye from its look, while size, state and the other eye properties come from the
 * caller.
 */
import type { Bot } from '../../engine/records/types';
import { LumiEye, type LumiEyeProps } from '../eye/LumiEye';
import { useEyeLook } from '../eye/useEyeLook';

interface BotEyeProps extends Omit<LumiEyeProps, 'seed' | 'family' | 'variant'> {
  bot: Pick<Bot, 'id' | 'name' | 'color'>;
}

/** The eye that represents a bot in the classic interface. */
export function BotEye({ bot, ...eye }: BotEyeProps) {
  const look = useEyeLook(bot);
  // A bot with an empty id is seeded by its name. The look can be missing, and then family and
  // variant are undefined. The caller's properties come last, so they can replace the test id.
  return (
    <LumiEye
      seed={bot.id || bot.name}
      family={look?.family}
      variant={look?.variant}
      testId={`lumi-${bot.id}`}
      {...eye}
    />
  );
}

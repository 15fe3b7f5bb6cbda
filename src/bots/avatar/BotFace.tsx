import { type BotAppearance, botAppearances } from '../../engine/botLook';
import { useR18Ui } from '../../shell/device/useR18Ui';
import { useStore } from '../../shell/kit/useStore';
import { LumiEye } from '../eye/LumiEye';
import { resolveEyeLook } from '../eye/model/resolveLook';
import { BotAvatar, type BotAvatarProps } from './BotAvatar';
import { useLiveState } from './useLiveState';

interface BotFaceProps {
  bot: BotAvatarProps['bot'];
  size?: number;
  className?: string;
}

/** The eye that a bot has in the classic interface. */
function BotEye({ bot, size, className }: Required<BotFaceProps>) {
  const look = useStore(botAppearances, () => JSON.stringify(resolveEyeLook(bot)));
  const eye: BotAppearance | null = JSON.parse(look);
  return (
    <LumiEye
      seed={bot.id || bot.name}
      family={eye?.family}
      variant={eye?.variant}
      size={size}
      state={useLiveState(bot, size)}
      className={className}
      testId={`lumi-${bot.id}`}
    />
  );
}

/** A bot's round picture. Its name always stands beside it, so screen readers skip it. */
export function BotFace({ bot, size = 30, className = '' }: BotFaceProps) {
  const isR18 = useR18Ui();
  if (!isR18) return <BotEye bot={bot} size={size} className={className} />;
  return <BotAvatar bot={bot} size={size} className={`r18d-chat-mascot ${className}`.trim()} />;
}

import { useR18Ui } from '../../shell/device/useR18Ui';
import { LumiEye } from '../eye/LumiEye';
import { useEyeLook } from '../eye/useEyeLook';
import { BotAvatar, type BotAvatarProps } from './BotAvatar';
import { useLiveState } from './useLiveState';

interface BotFaceProps {
  bot: BotAvatarProps['bot'];
  size?: number;
  className?: string;
  /** The eye follows the pointer. */
  interactive?: boolean;
}

/** The eye that a bot has in the classic interface. */
function BotEye({ bot, size, className, interactive }: BotFaceProps & { size: number }) {
  const eye = useEyeLook(bot);
  return (
    <LumiEye
      seed={bot.id || bot.name}
      family={eye?.family}
      variant={eye?.variant}
      size={size}
      state={useLiveState(bot, size)}
      className={className}
      interactive={interactive}
      testId={`lumi-${bot.id}`}
    />
  );
}

/** A bot's round picture. Its name always stands beside it, so screen readers skip it. */
export function BotFace({ size = 30, className = '', ...face }: BotFaceProps) {
  const isR18 = useR18Ui();
  if (!isR18) return <BotEye {...face} size={size} className={className} />;
  return (
    <BotAvatar bot={face.bot} size={size} className={`r18d-chat-mascot ${className}`.trim()} />
  );
}

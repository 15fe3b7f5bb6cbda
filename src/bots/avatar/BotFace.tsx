import { type BotAppearance, botAppearances } from '../../engine/botLook';
import { useR18Ui } from '../../shell/device/useR18Ui';
import { useStore } from '../../shell/kit/useStore';
import { LumiEye } from '../eye/LumiEye';
import { resolveEyeLook } from '../eye/model/resolveLook';
import { BotAvatar, type BotAvatarProps } from './BotAvatar';
import { useLiveState } from './useLiveState';

interface BotFaceProps {
  bot: BotAvatarProps['bot'];
  /** The eye that a list picked for it among its neighbours. */
  look?: BotAppearance | undefined;
  size?: number;
  className?: string;
  /** The eye follows the pointer. */
  interactive?: boolean;
}

/** The eye that a bot has in the classic interface. */
function BotEye({ bot, look, size, className, interactive }: BotFaceProps & { size: number }) {
  const resolved = useStore(botAppearances, () => JSON.stringify(resolveEyeLook(bot, look)));
  const eye: BotAppearance | null = JSON.parse(resolved);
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

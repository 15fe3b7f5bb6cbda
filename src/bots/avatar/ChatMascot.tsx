import { useR18Ui } from '../../shell/device/useR18Ui';
import { BotAvatar, type BotAvatarProps } from './BotAvatar';
import { FaceGround, useBotEye } from './laterEyes';
import { useLiveState } from './useLiveState';

interface ChatMascotProps {
  bot: BotAvatarProps['bot'];
  size?: number;
  title?: string;
  className?: string;
  /** The eye follows the pointer. */
  interactive?: boolean;
}

function ClassicFace({ bot, size = 30, ...eye }: ChatMascotProps) {
  const BotEye = useBotEye();
  const state = useLiveState(bot);
  return BotEye ? (
    <BotEye bot={bot} size={size} state={state} {...eye} />
  ) : (
    <FaceGround size={size} />
  );
}

/** A bot's round picture. Where its name stands beside it, screen readers skip it. */
export function ChatMascot({ interactive = false, ...face }: ChatMascotProps) {
  const isR18 = useR18Ui();
  if (!isR18) return <ClassicFace {...face} interactive={interactive} />;
  const className = `r18d-chat-mascot ${face.className ?? ''}`.trim();
  return <BotAvatar size={30} {...face} className={className} />;
}

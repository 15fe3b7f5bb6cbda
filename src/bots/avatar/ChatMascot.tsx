import { useR18Ui } from '../../shell/device/useR18Ui';
import { BotAvatar, type BotAvatarProps } from './BotAvatar';
import { FacePlaceholder, useBotEye } from './lazyEyes';
import { useMascotState } from './useMascotState';

interface ChatMascotProps {
  bot: BotAvatarProps['bot'];
  size?: number;
  title?: string;
  className?: string;
  /** Makes the eye follow the pointer. */
  interactive?: boolean;
}

function ClassicFace({ bot, size = 30, ...eye }: ChatMascotProps) {
  const BotEye = useBotEye();
  const state = useMascotState(bot);
  return BotEye ? (
    <BotEye bot={bot} size={size} state={state} {...eye} />
  ) : (
    <FacePlaceholder size={size} />
  );
}

/**
 * A bot's round avatar. Without `title` it is hidden from screen readers, because the bot's name
 * is next to it.
 */
export function ChatMascot({ interactive = false, ...face }: ChatMascotProps) {
  const isModernUi = useR18Ui();
  if (!isModernUi) return <ClassicFace {...face} interactive={interactive} />;
  const className = `r18d-chat-mascot ${face.className ?? ''}`.trim();
  return <BotAvatar size={30} {...face} className={className} />;
}

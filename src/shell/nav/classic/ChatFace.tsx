import { BotFace, type EyeLook, LumiEye, resolveEyeLook } from '../../../bots';
import type { Bot } from '../../../engine/records/types';
import { useR18Ui } from '../../device/useR18Ui';
import { botStatus } from '../sidebar/botFacts';

const eyeStates = { waiting: 'approval', working: 'working' } as const;

interface ChatFaceProps {
  bot: Bot;
  /** The eye picked for it among its neighbours. */
  look?: EyeLook;
  size: number;
  /** The eye follows the pointer. */
  interactive?: boolean;
}

/** A bot's face as the interface in use draws it; the classic one gives it a living eye. */
export function ChatFace({ bot, look, size, interactive }: ChatFaceProps) {
  const isR18 = useR18Ui();
  if (isR18) return <BotFace bot={bot} size={size} />;
  const status = botStatus(bot);
  const eye = resolveEyeLook(bot, look);
  return (
    <LumiEye
      seed={bot.id || bot.name}
      state={status ? eyeStates[status] : 'idle'}
      size={size}
      interactive={interactive}
      family={eye?.family}
      variant={eye?.variant}
    />
  );
}

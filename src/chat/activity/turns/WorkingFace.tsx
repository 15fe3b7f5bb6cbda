import { useBotLook } from '../../../bots/avatar/looks/lookStore';
import { MascotAvatar } from '../../../bots/avatar/MascotAvatar';
import { LumiEye } from '../../../bots/eye/LumiEye';
import { useEyeLook } from '../../../bots/eye/useEyeLook';
import type { Bot } from '../../../engine/records/types';
import { useR18Ui } from '../../../shell/device/useR18Ui';

const size = 24;

function WorkingMascot({ bot }: { bot: Bot }) {
  return (
    <MascotAvatar
      {...useBotLook(bot)}
      size={size}
      state="working"
      className="r18d-chat-mascot working-face"
    />
  );
}

function WorkingEye({ bot }: { bot: Bot }) {
  const eye = useEyeLook(bot);
  return (
    <LumiEye
      seed={bot.id || bot.name}
      family={eye?.family}
      variant={eye?.variant}
      size={size}
      state="working"
      className="working-face"
    />
  );
}

/** The bot's face while it works: alive, unlike those beside its finished messages. */
export function WorkingFace({ bot }: { bot: Bot }) {
  return useR18Ui() ? <WorkingMascot bot={bot} /> : <WorkingEye bot={bot} />;
}

import { useBotLook } from '../../../bots/avatar/looks/lookStore';
import { MascotAvatar } from '../../../bots/avatar/MascotAvatar';
import { LumiEye } from '../../../bots/eye/LumiEye';
import { resolveEyeLook } from '../../../bots/eye/model/resolveLook';
import type { Bot } from '../../../engine/records/types';
import { useR18Ui } from '../../../shell/device/useR18Ui';

const size = 24;

/** The bot's face while it works: alive, unlike those beside its finished messages. */
export function WorkingFace({ bot }: { bot: Bot }) {
  const isR18 = useR18Ui();
  const look = useBotLook(bot);
  if (isR18) {
    return (
      <MascotAvatar
        {...look}
        size={size}
        state="working"
        className="r18d-chat-mascot working-face"
      />
    );
  }
  const eye = resolveEyeLook(bot);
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

/*
 * Draws the face of a bot that is working, as a mascot or as an eye. Both variants share one size
 * and the state `working`, and both drop the class `working-face` while the answer grows.
 */
import { useBotLook } from '../../../bots/avatar/looks/lookStore';
import { MascotAvatar } from '../../../bots/avatar/MascotAvatar';
import { LumiEye } from '../../../bots/eye/LumiEye';
import { useEyeLook } from '../../../bots/eye/useEyeLook';
import type { Bot } from '../../../engine/records/types';
import { useR18Ui } from '../../../shell/device/useR18Ui';

const size = 24;

interface WorkingFaceProps {
  bot: Bot;
  /** Its answer is growing: the words move, and nothing else. */
  isAnswering: boolean;
}

function WorkingMascot({ bot, isAnswering }: WorkingFaceProps) {
  return (
    <MascotAvatar
      {...useBotLook(bot)}
      size={size}
      state="working"
      className={`r18d-chat-mascot ${isAnswering ? '' : 'working-face'}`}
    />
  );
}

function WorkingEye({ bot, isAnswering }: WorkingFaceProps) {
  // The look may be missing. The eye then gets only its seed, the id or, if that is empty, the
  // name.
  const eye = useEyeLook(bot);
  return (
    <LumiEye
      seed={bot.id || bot.name}
      family={eye?.family}
      variant={eye?.variant}
      size={size}
      state="working"
      className={isAnswering ? '' : 'working-face'}
    />
  );
}

/** The bot's face while it works: alive, unlike those beside its finished messages. */
export function WorkingFace(props: WorkingFaceProps) {
  // Each variant is a component of its own because each calls its own hook for the look.
  return useR18Ui() ? <WorkingMascot {...props} /> : <WorkingEye {...props} />;
}

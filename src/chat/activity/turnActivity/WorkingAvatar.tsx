/*
 * Draws a bot's avatar in its working state, as a mascot or as an eye depending on useR18Ui. The
 * two variants are separate components, so each calls its own hook unconditionally.
 */
import { FacePlaceholder, useBotEye } from '../../../bots/avatar/lazyEyes';
import { useBotLook } from '../../../bots/avatar/looks/lookStore';
import { MascotAvatar } from '../../../bots/avatar/MascotAvatar';
import type { Bot } from '../../../engine/records/types';
import { useR18Ui } from '../../../shell/device/useR18Ui';

const size = 24;

function WorkingMascot({ bot }: { bot: Bot }) {
  return (
    <MascotAvatar {...useBotLook(bot)} size={size} state="working" className="r18d-chat-mascot" />
  );
}

function WorkingEye({ bot }: { bot: Bot }) {
  const BotEye = useBotEye();
  // The placeholder has the same size, so the layout holds until the eye is available.
  return BotEye ? (
    <BotEye bot={bot} size={size} state="working" testId={undefined} />
  ) : (
    <FacePlaceholder size={size} />
  );
}

export function WorkingAvatar({ bot }: { bot: Bot }) {
  return useR18Ui() ? <WorkingMascot bot={bot} /> : <WorkingEye bot={bot} />;
}

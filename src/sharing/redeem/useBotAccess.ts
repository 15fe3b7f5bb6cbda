import { useState } from 'react';
import type { Bot } from '../../engine/records/types';
import { hasLoanEnded } from '../../engine/sharedBots';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';

export type BotAccess = 'open' | 'own pause' | 'paused' | 'ended';

function getBotAccess(bot: Bot | undefined): BotAccess {
  if (hasLoanEnded(bot)) return 'ended';
  if (bot?.shared?.status !== 'paused') return 'open';
  return bot.shared.isOwnPause ? 'own pause' : 'paused';
}

/**
 * Returns the state of a newly added bot, and a setter for the state that the UI expects after a
 * click. The next change that the engine reports replaces the expected state.
 */
export function useBotAccess(botId: string | null) {
  const { engine } = useWorkspace();
  const reported = useStore(engine, ({ allBots }) =>
    getBotAccess(allBots.find(({ id }) => id === botId)),
  );
  // Starts as "open", because the record of a bot that was shared again may still say that the
  // access has ended.
  const [known, setKnown] = useState<{ reportedAccess: BotAccess; access: BotAccess }>({
    reportedAccess: reported,
    access: 'open',
  });
  if (known.reportedAccess !== reported) setKnown({ reportedAccess: reported, access: reported });
  return [
    known.access,
    (access: BotAccess) => setKnown({ reportedAccess: reported, access }),
  ] as const;
}

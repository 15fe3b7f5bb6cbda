import { useState } from 'react';
import type { Bot } from '../../engine/records/types';
import { hasLoanEnded } from '../../engine/sharedBots';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';

export type Access = 'open' | 'own pause' | 'paused' | 'ended';

function accessOf(bot: Bot | undefined): Access {
  if (hasLoanEnded(bot)) return 'ended';
  if (bot?.shared?.status !== 'paused') return 'open';
  return bot.shared.isOwnPause ? 'own pause' : 'paused';
}

/** How a bot stands that was just added, and the way to say what a press will make of it. What the engine
 * tells later holds. */
export function useAccess(botId: string | null) {
  const { engine } = useWorkspace();
  const told = useStore(engine, ({ allBots }) => accessOf(allBots.find(({ id }) => id === botId)));
  // The record of a bot that comes back may still be that of its end.
  const [known, setKnown] = useState<{ told: Access; access: Access }>({ told, access: 'open' });
  if (known.told !== told) setKnown({ told, access: told });
  return [known.access, (access: Access) => setKnown({ told, access })] as const;
}

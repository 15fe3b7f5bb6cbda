import type { Bot } from '../../engine/records/types';
import { sharedBots } from '../../engine/sharedBots';
import { useStore } from '../../shell/kit/useStore';
import { type ShareDetails, shareDetails } from './share';

/** Follows what the device knows of the bot; the engine's part comes with its record. */
export function useShareDetails(bot: Bot): ShareDetails | null {
  useStore(sharedBots, (records) => records);
  return shareDetails(bot);
}

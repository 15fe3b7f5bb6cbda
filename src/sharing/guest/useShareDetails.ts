import type { Bot } from '../../engine/records/types';
import { sharedBots } from '../../engine/sharedBots';
import { useStore } from '../../shell/kit/useStore';
import { getShareDetails, type ShareDetails } from './shareDetails';

/** Renders again when the stored share of the bot changes. */
export function useShareDetails(bot: Bot): ShareDetails | null {
  useStore(sharedBots, (records) => records);
  return getShareDetails(bot);
}

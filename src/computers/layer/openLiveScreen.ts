import { onCloudHost } from '../../engine/client/addresses';
import { emitPageEvent } from '../../engine/pageEvents';
import type { ComputerList, ComputerRecord } from '../shared/computerRecord';
import { listComputers } from '../shared/computersApi';

const awakeStatuses = ['online', 'takeover'];
const reachableStatuses = [...awakeStatuses, 'sleeping', 'booting', 'paused'];
const typeOrder = ['cloud_computer', 'personal_bridge', 'cloud_browser', 'byo_vps'];

/** Picks the computer whose screen the user most likely wants to see. */
export function pickLiveTarget({ computers, activeBinding }: ComputerList): ComputerRecord | null {
  const candidates = computers.filter(
    ({ liveScreen, status }) => liveScreen && reachableStatuses.includes(status),
  );
  const bound = candidates.find(({ computerId }) => computerId === activeBinding?.computerId);
  const score = ({ status, type }: ComputerRecord) =>
    (awakeStatuses.includes(status) ? 0 : 10) + typeOrder.indexOf(type);
  return bound ?? candidates.toSorted((a, b) => score(a) - score(b))[0] ?? null;
}

/**
 * Opens the live screen of a bot's computer, or the list of places where it can work. Returns
 * "legacy" if the engine has no computers. The caller then opens the general view of the bot's
 * desktop instead.
 */
export async function openLiveScreenForBot(
  botId?: string,
  list = listComputers,
  isOnCloud = onCloudHost(),
): Promise<'screen' | 'where' | 'legacy'> {
  try {
    const found = await list(botId);
    const target = pickLiveTarget(found);
    if (target) {
      emitPageEvent('tolva:t21', { view: 'live', computerId: target.computerId });
      return 'screen';
    }
    // A binding normally assigns a computer to the bot. With the mode "auto" it contains only the
    // access level.
    const hasPlace = found.activeBinding && found.activeBinding.mode !== 'auto';
    const hasNothing = found.computers.length === 0 && !hasPlace;
    if (!isOnCloud && hasNothing) return 'legacy';
  } catch {
    if (!isOnCloud) return 'legacy';
  }
  emitPageEvent('tolva:t21', { view: 'where' });
  return 'where';
}

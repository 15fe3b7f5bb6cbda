import { onCloudHost } from '../../engine/client/addresses';
import { emitPageEvent } from '../../engine/pageEvents';
import { listComputers } from '../core/api';
import type { ComputerList, ComputerRecord } from '../core/records';

const awake = ['online', 'takeover'];
const reachable = [...awake, 'sleeping', 'booting', 'paused'];
const typeOrder = ['cloud_computer', 'personal_bridge', 'cloud_browser', 'byo_vps'];

/** The computer whose screen a user most likely means. */
export function pickLiveTarget({ computers, activeBinding }: ComputerList): ComputerRecord | null {
  const candidates = computers.filter(
    ({ liveScreen, status }) => liveScreen && reachable.includes(status),
  );
  const bound = candidates.find(({ computerId }) => computerId === activeBinding?.computerId);
  const score = ({ status, type }: ComputerRecord) =>
    (awake.includes(status) ? 0 : 10) + typeOrder.indexOf(type);
  return bound ?? candidates.toSorted((a, b) => score(a) - score(b))[0] ?? null;
}

/** Opens the screen of a bot's computer. "legacy" leaves it to the desktop without a computer. */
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
    // One that names no place only tells whether the bot asks.
    const isPlaced = found.activeBinding && found.activeBinding.mode !== 'auto';
    const hasNothing = found.computers.length === 0 && !isPlaced;
    if (!isOnCloud && hasNothing) return 'legacy';
  } catch {
    if (!isOnCloud) return 'legacy';
  }
  emitPageEvent('tolva:t21', { view: 'where' });
  return 'where';
}

import type { WorkMode } from '../../engine/computers/workModes';
import type { BestComputers } from '../../shell/screens/lazyFunctions';
import type { ComputerList, ComputerRecord, ComputerType } from './computerRecord';
import { summarizeComputers } from './computerStatus';
import { bindComputer, listComputers } from './computersApi';

const computerTypesOfMode: Record<WorkMode, ComputerType[]> = {
  chat_only: [],
  cloud_browser: ['cloud_browser'],
  cloud_computer: ['cloud_computer', 'byo_vps'],
  personal_bridge: ['personal_bridge'],
  auto: [],
};

export const filterComputersByMode = (
  mode: WorkMode,
  computers: ComputerRecord[],
): ComputerRecord[] => computers.filter(({ type }) => computerTypesOfMode[mode].includes(type));

/**
 * Returns a computer for a binding with this mode. If none fits, returns any other one, because
 * the engine cannot store the mode without a computer id.
 */
export const pickBindingTarget = (
  mode: WorkMode,
  computers: ComputerRecord[],
): ComputerRecord | undefined =>
  filterComputersByMode(mode, computers).find(({ status }) => status !== 'quarantined') ??
  computers[0];

const bindingModeOfSurface: Record<string, WorkMode | undefined> = {
  chat: 'chat_only',
  browser: 'cloud_browser',
  cloud: 'cloud_computer',
  local: 'personal_bridge',
  auto: 'auto',
};

/**
 * Returns the access level of the current binding. A new place must not change what the bot may
 * do.
 */
const getAccessLevel = (binding: ComputerList['activeBinding']) => binding?.accessLevel ?? 'ask';

/**
 * Applies a place that was selected elsewhere to the bot's computer binding. Never rejects,
 * because the selection itself is already saved.
 */
export async function mirrorSurfaceToBinding(surface: string, botId: string): Promise<void> {
  const mode = bindingModeOfSurface[surface];
  if (!mode) return;
  try {
    const { computers, activeBinding } = await listComputers(botId);
    const boundComputer = filterComputersByMode(mode, computers).find(
      ({ computerId }) => computerId === activeBinding?.computerId,
    );
    const target = boundComputer ?? pickBindingTarget(mode, computers);
    if (!target) return;
    await bindComputer(target.computerId, {
      mode,
      accessLevel: getAccessLevel(activeBinding),
      botId,
    });
  } catch {
    // A failure is ignored, because the next change of the place updates the binding again.
  }
}

export async function findBest(botId: string): Promise<BestComputers> {
  const list = await listComputers(botId);
  return { ...summarizeComputers(list), isCloudOffered: list.offers.includes('cloud_computer') };
}

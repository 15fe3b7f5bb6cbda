import type { BestComputers } from '../../shell/screens/lazyFunctions';
import { bindComputer, listComputers } from './api';
import type { BindingMode, ComputerList, ComputerRecord, ComputerType } from './records';
import { summarizeComputers } from './status';

const typesOf: Record<BindingMode, ComputerType[]> = {
  chat_only: [],
  cloud_browser: ['cloud_browser'],
  cloud_computer: ['cloud_computer', 'byo_vps'],
  personal_bridge: ['personal_bridge'],
  auto: [],
};

export const computersOf = (mode: BindingMode, computers: ComputerRecord[]): ComputerRecord[] =>
  computers.filter(({ type }) => typesOf[mode].includes(type));

/** The computer that a choice of place means; any other one still tells the engine the choice. */
export const pickTarget = (
  mode: BindingMode,
  computers: ComputerRecord[],
): ComputerRecord | undefined =>
  computersOf(mode, computers).find(({ status }) => status !== 'quarantined') ?? computers[0];

const modeOfSurface: Record<string, BindingMode | undefined> = {
  chat: 'chat_only',
  browser: 'cloud_browser',
  cloud: 'cloud_computer',
  local: 'personal_bridge',
  auto: 'auto',
};

/** Another place changes nothing about what a bot may do: the engine knows more levels than two. */
const accessOf = (binding: ComputerList['activeBinding']) => binding?.accessLevel ?? 'ask';

/** Tells the computers of a place that was chosen elsewhere. That choice holds in any case. */
export async function mirrorSurfaceToBinding(surface: string, botId: string): Promise<void> {
  const mode = modeOfSurface[surface];
  if (!mode) return;
  try {
    const { computers, activeBinding } = await listComputers(botId);
    const bound = computersOf(mode, computers).find(
      ({ computerId }) => computerId === activeBinding?.computerId,
    );
    const target = bound ?? pickTarget(mode, computers);
    if (!target) return;
    await bindComputer(target.computerId, { mode, accessLevel: accessOf(activeBinding), botId });
  } catch {
    // The next choice tells it again.
  }
}

export const findBest = async (botId: string): Promise<BestComputers> =>
  summarizeComputers(await listComputers(botId));

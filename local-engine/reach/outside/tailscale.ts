import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { promisify } from 'node:util';
import { asFields } from '../../base/http/input';

/** Why this computer has no address in a Tailscale network; the client words them. */
export type TailscaleProblem =
  | 'not-installed'
  | 'no-cli'
  | 'not-running'
  | 'needs-permission'
  | 'needs-approval'
  | 'signed-out'
  | 'magicdns'
  | 'custom-name'
  | 'not-listening';

export interface TailscaleState {
  command: string;
  problem: TailscaleProblem | null;
  /** The full name of this computer there, and its addresses. */
  name: string | null;
  own: string[];
  tailnet: string | null;
  /** Every address of the network, and whether a phone has it. */
  isPhone: Map<string, boolean>;
}

/** The app for Macs brings the program inside of it, the one for Windows beside it. */
const commands = [
  'tailscale',
  '/Applications/Tailscale.app/Contents/MacOS/Tailscale',
  'C:\\Program Files\\Tailscale\\tailscale.exe',
];
const traces = ['/Applications/Tailscale.app', '/usr/sbin/tailscaled'];

const byBackend: Record<string, TailscaleProblem | null> = {
  Running: null,
  NeedsLogin: 'signed-out',
  NeedsMachineAuth: 'needs-approval',
};

const textOrNull = (value: unknown) => (typeof value === 'string' && value ? value : null);
const addressesOf = (device: Record<string, unknown>) =>
  Array.isArray(device.TailscaleIPs) ? device.TailscaleIPs.map(String) : [];

/** Reads what `tailscale status --json` prints. */
export function readStatus(text: string): Omit<TailscaleState, 'command'> {
  const status = asFields(JSON.parse(text));
  const self = asFields(status.Self);
  const network = asFields(status.CurrentTailnet);
  const backend = byBackend[String(status.BackendState)];
  const others = Object.values(asFields(status.Peer)).map(asFields);
  return {
    problem:
      backend === null && network.MagicDNSEnabled === false
        ? 'magicdns'
        : backend === undefined
          ? 'not-running'
          : backend,
    name: textOrNull(self.DNSName)?.replace(/\.$/, '').toLowerCase() ?? null,
    own: addressesOf(self),
    tailnet: textOrNull(network.Name),
    isPhone: new Map(
      others.flatMap((device) =>
        addressesOf(device).map((one) => [one, /^(ios|android)$/i.test(String(device.OS))]),
      ),
    ),
  };
}

const isMissing = (error: unknown) => (error as NodeJS.ErrnoException).code === 'ENOENT';

/** Asks the program that is installed here. Never fails. */
export async function askTailscale(): Promise<TailscaleState> {
  const none = { command: '', name: null, own: [], tailnet: null, isPhone: new Map() };
  for (const command of commands) {
    try {
      const options = { timeout: 10_000, maxBuffer: 64 * 1024 * 1024 };
      const { stdout } = await promisify(execFile)(command, ['status', '--json'], options);
      return { command, ...readStatus(stdout) };
    } catch (error) {
      if (isMissing(error)) continue;
      const isRefused = /denied|permission|not permitted/i.test(String(error));
      return { ...none, command, problem: isRefused ? 'needs-permission' : 'not-running' };
    }
  }
  return { ...none, problem: traces.some((path) => existsSync(path)) ? 'no-cli' : 'not-installed' };
}

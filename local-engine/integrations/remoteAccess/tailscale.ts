import { execFile } from 'node:child_process';
import { existsSync } from 'node:fs';
import { promisify } from 'node:util';
import { asFields } from '../../base/http/input';

/** Why this computer has no address in a Tailscale network. The client has a text for each. */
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
  /** The full host name of this computer in the tailnet, and its IP addresses there. */
  name: string | null;
  ownAddresses: string[];
  tailnet: string | null;
  /** For each address in the tailnet, whether it belongs to a phone. */
  phoneByAddress: Map<string, boolean>;
}

/** The Mac app contains the command-line program, and the Windows app has it in its folder. */
const commands = [
  'tailscale',
  '/Applications/Tailscale.app/Contents/MacOS/Tailscale',
  'C:\\Program Files\\Tailscale\\tailscale.exe',
];
const installPaths = ['/Applications/Tailscale.app', '/usr/sbin/tailscaled'];

const problemsByBackendState: Record<string, TailscaleProblem | null> = {
  Running: null,
  NeedsLogin: 'signed-out',
  NeedsMachineAuth: 'needs-approval',
};

const textOrNull = (value: unknown) => (typeof value === 'string' && value ? value : null);
const addressesOf = (device: Record<string, unknown>) =>
  Array.isArray(device.TailscaleIPs) ? device.TailscaleIPs.map(String) : [];

/** Parses the output of `tailscale status --json`. */
export function parseStatus(text: string): Omit<TailscaleState, 'command'> {
  const status = asFields(JSON.parse(text));
  const self = asFields(status.Self);
  const network = asFields(status.CurrentTailnet);
  const backend = problemsByBackendState[String(status.BackendState)];
  const others = Object.values(asFields(status.Peer)).map(asFields);
  return {
    problem:
      backend === null && network.MagicDNSEnabled === false
        ? 'magicdns'
        : backend === undefined
          ? 'not-running'
          : backend,
    name: textOrNull(self.DNSName)?.replace(/\.$/, '').toLowerCase() ?? null,
    ownAddresses: addressesOf(self),
    tailnet: textOrNull(network.Name),
    phoneByAddress: new Map(
      others.flatMap((device) =>
        addressesOf(device).map((one) => [one, /^(ios|android)$/i.test(String(device.OS))]),
      ),
    ),
  };
}

const isNotFound = (error: unknown) => (error as NodeJS.ErrnoException).code === 'ENOENT';

/**
 * Reads the status from the installed Tailscale program. If that fails, the result names the
 * problem. Never throws.
 */
export async function readTailscaleStatus(): Promise<TailscaleState> {
  const none = {
    command: '',
    name: null,
    ownAddresses: [],
    tailnet: null,
    phoneByAddress: new Map(),
  };
  for (const command of commands) {
    try {
      const options = { timeout: 10_000, maxBuffer: 64 * 1024 * 1024, windowsHide: true };
      const { stdout } = await promisify(execFile)(command, ['status', '--json'], options);
      return { command, ...parseStatus(stdout) };
    } catch (error) {
      if (isNotFound(error)) continue;
      const isRefused = /denied|permission|not permitted/i.test(String(error));
      return { ...none, command, problem: isRefused ? 'needs-permission' : 'not-running' };
    }
  }
  return {
    ...none,
    problem: installPaths.some((path) => existsSync(path)) ? 'no-cli' : 'not-installed',
  };
}

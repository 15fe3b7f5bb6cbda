import { homedir } from 'node:os';
import { delimiter, dirname } from 'node:path';
import type { Workspace } from '../../context';
import { needComputer } from '../../people/access';
import { ServerFailure, tooMuch } from './failure';
import guard from './guard.js?raw';
import type { Link } from './link';
import type { ProgramSetup } from './servers';
import { openValues, secretsAmong } from './values';

/** Starts a server on this computer. Of the engine's own environment it sees only the usual names,
 * such as PATH and HOME. */
export async function startProgram(w: Workspace, setup: ProgramSetup): Promise<Link> {
  needComputer(w);
  const { ProgramTransport } = await import('./programTransport');
  const env = openValues(w, setup.env);
  const transport = new ProgramTransport({
    args: ['--input-type=module', '-e', guard, '--', setup.command, ...setup.args],
    // The node that runs the engine may stand in no path.
    env: { PATH: [process.env.PATH, dirname(process.execPath)].join(delimiter), ...env },
    cwd: homedir(),
  });
  let said = '';
  transport.stderr.on('data', (piece) => {
    said = `${said}${piece}`.slice(-4000);
  });
  return {
    transport,
    secrets: () => secretsAmong(setup.env, env),
    hasKey: true,
    whyEnded() {
      if (transport.isTooMuch) return tooMuch();
      if (/^spawn .* ENOENT$/m.test(said)) {
        const { command } = setup;
        const text = 'There is no program “{command}” on this computer.';
        return new ServerFailure(text, 'refused', { command });
      }
      const reason = said.trim().split('\n').at(-1)?.trim();
      return reason
        ? new ServerFailure('The program ended: {reason}', 'outage', { reason })
        : new ServerFailure('The program ended before it answered.');
    },
  };
}

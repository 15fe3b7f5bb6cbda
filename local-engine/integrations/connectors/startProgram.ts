import { homedir } from 'node:os';
import { delimiter, dirname } from 'node:path';
import type { Workspace } from '../../context';
import { requireComputerOwner } from '../../people/access';
import type { ProgramSetup } from './mcpServers';
import { responseTooLarge, ServerFailure } from './serverFailure';
import type { ServerTransport } from './serverTransport';
import { findSecretValues, resolveValues } from './vaultValues';

/**
 * Starts an MCP server as a program on this computer. It only gets the usual environment
 * variables of the engine, such as PATH and HOME.
 */
export async function startProgram(w: Workspace, setup: ProgramSetup): Promise<ServerTransport> {
  requireComputerOwner(w);
  const { ProgramTransport } = await import('./programTransport');
  const env = resolveValues(w, setup.env);
  const transport = new ProgramTransport({
    command: [setup.command, ...setup.args],
    // The folder of the engine's own Node.js may not be in PATH.
    env: { PATH: [process.env.PATH, dirname(process.execPath)].join(delimiter), ...env },
    cwd: homedir(),
  });
  let errorOutput = '';
  transport.stderr.on('data', (chunk) => {
    errorOutput = `${errorOutput}${chunk}`.slice(-4000);
  });
  return {
    transport,
    getSecrets: () => findSecretValues(setup.env, env),
    hasKey: true,
    getCloseReason() {
      if (transport.isTooLarge) return responseTooLarge();
      if (/^spawn .* ENOENT$/m.test(errorOutput)) {
        const { command } = setup;
        const text = 'There is no program “{command}” on this computer.';
        return new ServerFailure(text, 'refused', { command });
      }
      const reason = errorOutput.trim().split('\n').at(-1)?.trim();
      return reason
        ? new ServerFailure('The program ended: {reason}', 'outage', { reason })
        : new ServerFailure('The program ended before it answered.');
    },
  };
}

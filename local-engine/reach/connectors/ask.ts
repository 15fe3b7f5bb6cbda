import { patient } from '../../base/patience';
import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import type { Connection } from './connection';
import { ServerFailure } from './failure';
import { type Result, readResult } from './result';
import { changeState, findServer, type ServerTool } from './servers';

/** Some servers let anybody in and want the sign-in only when a tool is called. */
async function ask<Answer>(
  w: Workspace,
  name: string,
  work: (connection: Connection) => Promise<Answer>,
): Promise<Answer> {
  try {
    return await w.connections.use(w, name, work);
  } catch (error) {
    const isLocked = error instanceof ServerFailure && error.reason === 'sign-in';
    if (isLocked) changeState(w, name, { auth: 'required' });
    throw error;
  }
}

/** Asks a server for its tools and remembers them, or what kept it from answering. */
export async function listTools(w: Workspace, name: string): Promise<ServerTool[]> {
  changeState(w, name, { askedAt: w.clock.now() });
  try {
    const tools = await ask(w, name, (connection) => connection.listTools());
    changeState(w, name, { tools, problem: undefined, isAway: undefined });
    return tools;
  } catch (error) {
    if (!(error instanceof ServerFailure)) throw error;
    changeState(w, name, { problem: error.message, isAway: error.reason === 'outage' });
    throw error;
  }
}

/** Calls a tool once. A failure that the tool itself tells of is thrown like any other. */
export const callTool = (
  w: Workspace,
  name: string,
  call: { tool: string; input: Record<string, unknown>; signal: AbortSignal },
): Promise<Result> =>
  ask(w, name, async (connection) => {
    const answer = await connection.call(call.tool, call.input, call.signal);
    const result = readResult(answer, (text) => connection.withoutSecrets(text));
    if (answer.isError) throw new Error(result.text);
    return result;
  });

/** A runner of our own has its tools at hand also when the service behind them is silent. */
async function needService(w: Workspace, name: string): Promise<void> {
  const { setup } = findServer(w, name);
  const args = setup && 'args' in setup ? setup.args : [];
  const isOurs = args[0] === w.settings.runnerPath;
  const host = isOurs && args.find((arg) => arg.startsWith('--cred-host='))?.split('=')[1];
  // Tests reach no service.
  if (!host || w.settings.isTest) return;
  const signal = AbortSignal.timeout(patient(8000));
  await fetch(`https://${host}/`, { method: 'HEAD', redirect: 'manual', signal }).catch(() => {
    throw new ServerFailure('{host} cannot be reached.', 'outage', { host });
  });
}

/** What a press on "Check" shows. */
export async function checkServer(w: Workspace, name: string) {
  try {
    const tools = await listTools(w, name);
    await needService(w, name);
    return { ok: true, tools: tools.map((tool) => ({ name: tool.name })), total: tools.length };
  } catch (error) {
    if (!(error instanceof ServerFailure)) throw error;
    const auth = error.reason === 'sign-in' ? 'required' : undefined;
    const text = phrase(w, error.text, error.values);
    return { ok: false, error: text, auth, tools: [], total: 0 };
  }
}

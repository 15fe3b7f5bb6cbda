import { setTimeout as wait } from 'node:timers/promises';
import { Refusal } from '../../base/http/refusal';
import { patient } from '../../base/patience';
import { phrase } from '../../base/words/language';
import type { Workspace } from '../../context';
import type { Connection } from './connection';
import { KEY_NEEDED, ServerFailure, tooMuch } from './failure';
import { type Result, readResult } from './result';
import { changeState, describeTool, findServer, type ServerTool } from './servers';
import { wantsSignIn } from './wayIn';

const say = (w: Workspace, { text, values }: ServerFailure): string => phrase(w, text, values);

/** A sentence that the catalogue holds is said in the language of whoever reads it later. */
export const keep = (w: Workspace, failure: ServerFailure): string =>
  Object.keys(failure.values).length > 0 ? say(w, failure) : failure.text;

/** Whether it is the person who has to open the server again, by a key or a sign-in. */
export const isLocked = (error: unknown): error is ServerFailure =>
  error instanceof ServerFailure && (error.reason === 'sign-in' || error.reason === 'key');

/** Remembers that a server is locked. Without a key it does not say what it wants: it is looked up. */
async function noteLock(w: Workspace, name: string, told: ServerFailure): Promise<ServerFailure> {
  const wantsKey = told.reason === 'sign-in' && !(await wantsSignIn(w, name));
  const failure = wantsKey ? new ServerFailure(KEY_NEEDED, 'key') : told;
  // Where a sign-in is over, no key takes its place.
  const refusesKey = told.reason === 'key' && findServer(w, name).auth !== 'required';
  const auth = wantsKey || refusesKey ? 'key' : 'required';
  changeState(w, name, { auth, problem: keep(w, failure), isAway: undefined });
  return failure;
}

/** Whatever the server is asked tells whether its key still opens it. */
async function ask<Answer>(
  w: Workspace,
  name: string,
  work: (connection: Connection) => Promise<Answer>,
): Promise<Answer> {
  let answer: Answer;
  try {
    answer = await w.connections.use(w, name, work);
  } catch (error) {
    throw isLocked(error) ? await noteLock(w, name, error) : error;
  }
  const { auth, isAway } = findServer(w, name);
  const hadNoKey = auth === 'key';
  if (hadNoKey || isAway) {
    const known = { problem: undefined, isAway: undefined };
    changeState(w, name, { auth: hadNoKey ? undefined : auth, ...known });
  }
  return answer;
}

/** Asks a server for its tools and remembers them, or what kept it from answering. */
export async function listTools(w: Workspace, name: string): Promise<ServerTool[]> {
  changeState(w, name, { askedAt: w.clock.now() });
  try {
    const tools = await ask(w, name, (connection) => connection.listTools());
    changeState(w, name, { tools, problem: undefined, isAway: undefined });
    return tools;
  } catch (thrown) {
    // What it has sent cannot be stored.
    const error = thrown instanceof Refusal ? tooMuch() : thrown;
    if (!(error instanceof ServerFailure)) throw error;
    changeState(w, name, { problem: keep(w, error), isAway: error.reason === 'outage' });
    throw error;
  }
}

/** How long a press waits for the first word of a server. A program may be fetched first. */
const FIRST_WORD_WITHIN = 5000;

/** Finds out whether a server answers that was switched on, changed, or given another key. Without
 * this it would pass for connected until a bot needs it. What it says stands in its state. */
export async function tryServer(w: Workspace, name: string): Promise<void> {
  if (!findServer(w, name).enabled) return;
  const said = listTools(w, name).catch(() => {});
  await Promise.race([said, wait(FIRST_WORD_WITHIN, null, { ref: false })]);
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
    return { ok: true, tools: tools.map(describeTool), total: tools.length };
  } catch (error) {
    if (!(error instanceof ServerFailure)) throw error;
    const auth = isLocked(error) ? findServer(w, name).auth : undefined;
    return { ok: false, error: say(w, error), auth, tools: [], total: 0 };
  }
}

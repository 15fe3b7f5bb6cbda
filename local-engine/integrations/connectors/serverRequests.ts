import { setTimeout as wait } from 'node:timers/promises';
import { ApiError } from '../../base/http/apiError';
import { scaleTimeout } from '../../base/scaleTimeout';
import { translate } from '../../base/texts/language';
import type { Workspace } from '../../context';
import { isKeyRefusal } from '../mint/callEndpoint';
import type { Connection } from './connection';
import type { ServerUser } from './connectionPool';
import { supportsSignIn } from './discoverAuth';
import { describeTool, findServer, type ServerTool, updateServerState } from './mcpServers';
import { KEY_NEEDED, responseTooLarge, ServerFailure } from './serverFailure';
import { parseToolResult, type ToolResult } from './toolResult';

const formatFailure = (w: Workspace, { text, values }: ServerFailure): string =>
  translate(w, text, values);

/**
 * Returns the text of a failure for the database. Texts without values are stored untranslated
 * and are translated when they are shown.
 */
export const toStoredProblem = (w: Workspace, failure: ServerFailure): string =>
  Object.keys(failure.values).length > 0 ? formatFailure(w, failure) : failure.text;

export const isAuthFailure = (error: unknown): error is ServerFailure =>
  error instanceof ServerFailure && (error.reason === 'sign-in' || error.reason === 'key');

/**
 * Saves that a server refuses access. If the request was sent without a key, first finds out
 * whether the server requires a sign-in or a key.
 */
async function saveAuthFailure(
  w: Workspace,
  name: string,
  error: ServerFailure,
): Promise<ServerFailure> {
  const wantsKey = error.reason === 'sign-in' && !(await supportsSignIn(w, name));
  const failure = wantsKey ? new ServerFailure(KEY_NEEDED, 'key') : error;
  // A server with an expired sign-in needs a new sign-in, not a key.
  const refusesKey = error.reason === 'key' && findServer(w, name).auth !== 'required';
  const auth = wantsKey || refusesKey ? 'key' : 'required';
  updateServerState(w, name, { auth, problem: toStoredProblem(w, failure), isAway: undefined });
  return failure;
}

/**
 * Runs `work` with a connection to the server and updates the server's saved state by the result.
 */
async function withServer<Answer>(
  w: Workspace,
  user: ServerUser,
  work: (connection: Connection) => Promise<Answer>,
): Promise<Answer> {
  const { name } = user;
  let result: Answer;
  try {
    result = await w.connections.use(w, user, work);
  } catch (error) {
    throw isAuthFailure(error) ? await saveAuthFailure(w, name, error) : error;
  }
  const { auth, isAway } = findServer(w, name);
  const hadNoKey = auth === 'key';
  if (hadNoKey || isAway) {
    const clearedState = { problem: undefined, isAway: undefined };
    updateServerState(w, name, { auth: hadNoKey ? undefined : auth, ...clearedState });
  }
  return result;
}

/** Loads the tools of a server and saves them, or saves why that failed. */
export async function listTools(w: Workspace, name: string): Promise<ServerTool[]> {
  updateServerState(w, name, { askedAt: w.clock.now() });
  try {
    const tools = await withServer(w, { name }, (connection) => connection.listTools());
    updateServerState(w, name, { tools, problem: undefined, isAway: undefined });
    return tools;
  } catch (thrown) {
    // An `ApiError` means that the database refused to store the server's answer.
    const error = thrown instanceof ApiError ? responseTooLarge() : thrown;
    if (!(error instanceof ServerFailure)) throw error;
    updateServerState(w, name, {
      problem: toStoredProblem(w, error),
      isAway: error.reason === 'outage',
    });
    throw error;
  }
}

/**
 * How long the client waits for the first check of a server. The check continues after that,
 * because a program may have to be downloaded first.
 */
const FIRST_RESPONSE_TIMEOUT_MS = 5000;

/**
 * Checks a server after it was enabled or changed. Otherwise it would count as connected until a
 * bot needs it. The result is saved in the server's state.
 */
export async function tryServer(w: Workspace, name: string): Promise<void> {
  if (!findServer(w, name).enabled) return;
  const listing = listTools(w, name).catch(() => {});
  await Promise.race([listing, wait(FIRST_RESPONSE_TIMEOUT_MS, null, { ref: false })]);
}

interface ServerCall extends Pick<ServerUser, 'grantId'> {
  tool: string;
  input: Record<string, unknown>;
  signal: AbortSignal;
}

/** Calls a tool once. Throws also if the tool itself reports an error. */
export const callTool = (
  w: Workspace,
  name: string,
  { tool, input, signal, grantId }: ServerCall,
): Promise<ToolResult> =>
  withServer(w, { name, grantId }, async (connection) => {
    const response = await connection.call(tool, input, signal);
    const result = parseToolResult(response, (text) => connection.redactSecrets(text));
    if (response.isError) throw new Error(result.text);
    return result;
  });

async function requireReachableHost(host: string): Promise<void> {
  const signal = AbortSignal.timeout(scaleTimeout(8000));
  await fetch(`https://${host}/`, { method: 'HEAD', redirect: 'manual', signal }).catch(() => {
    throw new ServerFailure('{host} cannot be reached.', 'outage', { host });
  });
}

/**
 * The MCP server that the engine runs for a web API (`mint/runner.ts`) lists its tools without
 * contacting the API. So this reads something there, which also tests the key. If every tool needs
 * input, only the API's host is checked.
 */
async function requireWorkingApi(w: Workspace, name: string, tools: ServerTool[]): Promise<void> {
  const { setup } = findServer(w, name);
  const args = setup && 'args' in setup ? setup.args : [];
  const isOurs = args[0] === w.settings.runnerPath;
  const host = isOurs && args.find((arg) => arg.startsWith('--cred-host='))?.split('=')[1];
  // Tests must not depend on services on the internet.
  if (!host || w.settings.isTest) return;
  const tool = tools.find(({ inputSchema: { required } }) => [required ?? []].flat().length === 0);
  if (!tool) return requireReachableHost(host);
  await withServer(w, { name }, async (connection) => {
    const response = await connection.call(tool.name, {}, w.shutdownSignal);
    if (!response.isError) return;
    const { text } = parseToolResult(response, (found) => connection.redactSecrets(found));
    if (isKeyRefusal(text)) throw new ServerFailure('The service does not accept the key.', 'key');
    throw new ServerFailure('The service says: {reason}', 'refused', { reason: text });
  });
}

export async function checkServer(w: Workspace, name: string) {
  try {
    const tools = await listTools(w, name);
    await requireWorkingApi(w, name, tools);
    return { ok: true, tools: tools.map(describeTool), total: tools.length };
  } catch (error) {
    if (!(error instanceof ServerFailure)) throw error;
    const auth = isAuthFailure(error) ? findServer(w, name).auth : undefined;
    return { ok: false, error: formatFailure(w, error), auth, tools: [], total: 0 };
  }
}

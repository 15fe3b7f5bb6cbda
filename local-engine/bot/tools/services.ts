import { setTimeout as wait } from 'node:timers/promises';
import type { Workspace } from '../../context';
import {
  listServersInSteps,
  type McpServer,
  updateServerState,
} from '../../integrations/connectors/mcpServers';
import { reportAuthFailure } from '../../integrations/connectors/reportAuthFailure';
import { listTools } from '../../integrations/connectors/serverRequests';
import { findLentApps, getOriginalBot, type Loan } from '../../sharing/loan';
import type { Turn } from '../turn/turn';
import type { ResourceOwner } from '../turn/turnResources';
import { canUseService } from './guestAccess';
import { findServiceBlock, KEY_NOT_ALLOWED } from './serviceTool';

/** How long a turn waits for the tool list of a new service. */
const TOOL_LIST_TIMEOUT = 10_000;
const RETRY_INTERVAL = 60_000;
const DAY = 24 * 3600_000;

/** Returns the connected services that a bot may use. */
export const listUsableServices = async (owner: ResourceOwner): Promise<McpServer[]> =>
  (await listServersInSteps(owner.w)).filter((server) => findServiceBlock(owner, server) === null);

/** Returns what the user has to do before the server can be used, or null. */
const getRequiredAction = ({ auth }: McpServer): string | null =>
  (auth === 'required' && 'the user must sign in') ||
  (auth === 'key' && 'the user must enter its key') ||
  null;

/** Waits for the tool list of a server. If it takes too long, later turns do not wait again. */
async function waitForTools(w: Workspace, name: string, listing: Promise<unknown>): Promise<void> {
  const hasEnded = listing.then(() => true);
  if (await Promise.race([hasEnded, wait(TOOL_LIST_TIMEOUT, false, { ref: false })])) return;
  // The server may have been deleted meanwhile.
  const isListed = (await listServersInSteps(w)).some((server) => server.name === name);
  if (isListed) updateServerState(w, name, { isSlow: true });
}

/**
 * Loads the missing tool lists and waits for them. Lists that are older than a day are refreshed
 * in the background, and so are those of servers that were too slow before.
 */
async function refreshTools(w: Workspace, servers: McpServer[]): Promise<void> {
  const age = ({ askedAt = 0 }: McpServer) => w.clock.now() - askedAt;
  const ask = ({ name }: McpServer) =>
    listTools(w, name).catch((error: unknown) => reportAuthFailure(w, name, error));
  for (const server of servers) if (server.tools && age(server) > DAY) void ask(server);
  const isDue = (server: McpServer) =>
    !server.tools && getRequiredAction(server) === null && age(server) > RETRY_INTERVAL;
  await Promise.all(
    servers.filter(isDue).map((server) => {
      const listing = ask(server);
      return server.isSlow ? undefined : waitForTools(w, server.name, listing);
    }),
  );
}

/** Returns the services that the owner lends with a bot. */
export async function findLentServices(turn: Turn, loan: Loan): Promise<McpServer[]> {
  const { w, botId } = getOriginalBot(loan);
  const listLent = async () => (await listUsableServices({ w, botId })).filter(findLentApps(loan));
  await turn.until(refreshTools(w, await listLent()));
  return listLent();
}

/**
 * Returns the services that a bot may use in a turn, and a note for the model about those that
 * are not available.
 */
export async function findServices(turn: Turn): Promise<{ servers: McpServer[]; note: string }> {
  await turn.until(refreshTools(turn.w, await listUsableServices(turn)));
  const all = await listServersInSteps(turn.w);
  const servers = all.filter((server) => findServiceBlock(turn, server) === null);
  // The note becomes part of the system prompt, so it contains no text that a server has written.
  const unavailable = all.flatMap((server) => {
    const { name, tools } = server;
    if (!canUseService(turn, name)) return [];
    const reason = findServiceBlock(turn, server);
    if (reason === 'key') return `- ${name}: ${KEY_NOT_ALLOWED}`;
    if (reason || tools) return [];
    return `- ${name}: ${getRequiredAction(server) ?? 'silent'}`;
  });
  const note =
    unavailable.length > 0 ? `Connected, but not usable now:\n${unavailable.join('\n')}` : '';
  return { servers, note };
}

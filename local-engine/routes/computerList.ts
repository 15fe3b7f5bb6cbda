/*
 * Lists the computers of a workspace and lets clients wake, put to sleep, remove and assign them.
 * Simulated computers, SSH servers and Macs come from separate sources, and `describeComputers`
 * brings them into one list. The binding route picks from that list and saves a bot's work place,
 * which `describeComputerOf` later matches against the list again. The other routes find a
 * computer by its id in the sources themselves, so a new kind of computer has to be added in both
 * places.
 */
import { type Context, Hono } from 'hono';
import { workModes } from '../../src/engine/computers/workModes';
import { ApiError, notFound } from '../base/http/apiError';
import { queryNumber, readInput } from '../base/http/input';
import { translate } from '../base/texts/language';
import type { ApiEnv, Workspace } from '../context';
import { testServer } from '../integrations/computers/checkServer';
import { listComputerSteps, logComputerStep } from '../integrations/computers/computerSteps';
import { describeMacAsComputer, listMacs, unlinkMac } from '../integrations/computers/macs';
import type { SimulatedComputer } from '../integrations/computers/simulatedComputers';
import {
  listSshServers,
  type SshServer,
  updateSshServer,
} from '../integrations/computers/sshServers';
import {
  listTrustedServers,
  readWorkPlace,
  saveWorkPlace,
  type WorkPlace,
} from '../integrations/computers/workPlace';
import { getComputerControl } from '../integrations/desktops/computerControl';
import { findDesktop } from '../integrations/desktops/savedDesktop';
import { requireStepUpForAutonomy } from '../people/autonomousMode';
import { requireBot } from '../workspaces/bots/bots';
import { resetApprovalModes } from '../workspaces/threads/threads';

/**
 * Any status other than `reachable` counts as offline.
 */
const statusOf = ({ status }: SshServer) => (status === 'reachable' ? 'online' : 'offline');

/**
 * Takes its servers from `listTrustedServers`, whereas `requireComputer` searches
 * `listSshServers`, so the two need not hold the same ones.
 */
const listServers = (w: Workspace) =>
  listTrustedServers(w).map((server) => ({
    computerId: server.id,
    type: 'byo_vps',
    label: server.label,
    status: statusOf(server),
    capabilities: { liveScreen: false, humanTakeover: false, managed: false },
  }));

/**
 * Stands in for a bot that has no saved work place. It has no computer and asks first.
 */
const defaultPlace: WorkPlace = { mode: 'auto', computerId: null, accessLevel: 'ask' };

/** `activeBinding` shows where this bot works. */
export function describeComputers(w: Workspace, botId?: string) {
  const servers = listServers(w);
  const { isTest } = w.settings;
  const simulated = w.simulatedComputers
    .describe(w.accountId, findDesktop(w) !== undefined)
    .map((one) => {
      // Control is looked up only for online computers, so a sleeping or booting one keeps its own
      // status even if someone held it before.
      const isHeld =
        one.status === 'online' && getComputerControl(w, one.computerId).getHeldUntil();
      return isHeld ? { ...one, status: 'takeover' } : one;
    });
  // `activeBinding` is null without a bot id. Under `vps`, an online server is reported as
  // `ready`, and an offline one keeps the word `offline`.
  return {
    computers: [...simulated, ...servers, ...listMacs(w).map(describeMacAsComputer)],
    activeBinding: botId ? (readWorkPlace(w, botId) ?? defaultPlace) : null,
    /**
     * The kinds of computers that this engine can provide, besides servers that are reached by
     * SSH.
     */
    offers: isTest ? ['cloud_computer', 'byo_vps', 'personal_bridge'] : [],
    vps: {
      configured: servers.length > 0,
      instances: servers.map(({ status }) => ({ state: status === 'online' ? 'ready' : status })),
    },
  };
}

/**
 * A computer under human control is still running, so it counts as ready. Statuses not listed
 * here, such as `offline`, end up as `unreachable` in `describeComputerOf`.
 */
const rowStates: Record<string, string> = {
  online: 'ready',
  takeover: 'ready',
  booting: 'starting',
  sleeping: 'asleep',
};

/**
 * Describes the computer of a bot for the overview of all bots. Empty if the bot works in another
 * kind of place.
 */
export function describeComputerOf(w: Workspace, botId: string) {
  const place = readWorkPlace(w, botId);
  // This mode also covers the user's own servers, because the binding route accepts both types for
  // it.
  if (place?.mode !== 'cloud_computer') return {};
  const { computers, offers } = describeComputers(w);
  const computer = computers.find(({ computerId }) => computerId === place.computerId);
  // The saved computer may be gone, or none was matched when the place was saved. Then only the
  // kind is returned, without a state: `cloud` where the engine offers cloud computers, otherwise
  // `vps`.
  if (!computer) return { kind: offers.includes('cloud_computer') ? 'cloud' : 'vps' };
  return {
    kind: computer.type === 'byo_vps' ? 'vps' : 'cloud',
    state: rowStates[computer.status] ?? 'unreachable',
    computerId: computer.computerId,
    name: computer.label,
  };
}

/**
 * Exactly one of `simulated` and `server` is set. This lets callers test one and have the type
 * checker know that the other is there.
 */
type FoundComputer = { w: Workspace } & (
  | { simulated: SimulatedComputer; server?: undefined }
  | { simulated?: undefined; server: SshServer }
);

/**
 * Looks among the simulated computers first, then among the SSH servers. Macs aren't covered and
 * end in the 404, so a route that supports them has to call `findMac` beforehand.
 */
export function requireComputer(c: Context<ApiEnv>): FoundComputer {
  const w = c.var.workspace;
  const id = c.req.param('id') ?? '';
  const simulated = w.simulatedComputers.find(w.accountId, id);
  if (simulated) return { w, simulated };
  const server = listSshServers(w).find((one) => one.id === id);
  if (!server) throw notFound('computer');
  return { w, server };
}

const findMac = (c: Context<ApiEnv>) =>
  listMacs(c.var.workspace).find(({ deviceId }) => deviceId === c.req.param('id'));

export const computerList = new Hono<ApiEnv>()
  .post('/computers/:id/wake', async (c) => {
    // Has to come before `requireComputer`, which would report a Mac as not found instead of
    // explaining why it can't be woken.
    if (findMac(c)) throw new ApiError(400, 'not_possible', 'A Mac cannot be woken from here.');
    const { w, simulated, server } = requireComputer(c);
    if (simulated) return c.json(w.simulatedComputers.wake(simulated));
    // A server can't be started from here, so waking it means testing the connection. If it
    // answers, it counts as online, otherwise the client gets the problem that was found.
    const outcome = await testServer(w, server.id);
    if (outcome.server.status === 'reachable') return c.json({ status: 'online' });
    throw new ApiError(502, 'unreachable', outcome.server.problem ?? 'The server does not answer.');
  })
  .post('/computers/:id/sleep', (c) => {
    const { w, simulated } = requireComputer(c);
    if (!simulated)
      throw new ApiError(400, 'not_possible', 'This computer cannot be put to sleep.');
    w.simulatedComputers.sleep(simulated);
    return c.json({ ok: true });
  })
  .post('/computers/:id/revoke', (c) => {
    const mac = findMac(c);
    if (mac) {
      unlinkMac(c.var.workspace, mac.deviceId);
      return c.json({ ok: true });
    }
    const { w, simulated, server } = requireComputer(c);
    if (simulated) w.simulatedComputers.remove(simulated);
    // A server is only marked as archived, and its record stays.
    if (server) updateSshServer(w, server.id, { archivedAt: w.clock.now() });
    return c.json({ ok: true });
  })
  .post('/computers/:id/binding', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const botId = input.text('botId');
    const mode = input.oneOf('mode', workModes);
    const accessLevel = input.oneOf('accessLevel', ['ask', 'full_access'] as const);
    const { computers } = describeComputers(w);
    // The client always sends the id of some computer. It is used only if its kind matches the
    // mode.
    const kinds = mode === 'cloud_computer' ? ['cloud_computer', 'byo_vps'] : [mode];
    // For `cloud_computer` both types match. If the client sends the id of a server with mode
    // `chat_only`, nothing matches, and the place is saved with `computerId: null` instead of an
    // error.
    const computer = computers.find(
      ({ computerId, type }) => computerId === c.req.param('id') && kinds.includes(type),
    );
    const { approvalMode } = requireBot(w, botId).settings;
    // Must run before anything is saved, so that a refused step-up leaves the old work place and
    // rights in force. It gets the bot's current approval mode along with the requested `full`.
    if (accessLevel === 'full_access') requireStepUpForAutonomy(c, botId, approvalMode, 'full');
    saveWorkPlace(w, botId, { mode, computerId: computer?.computerId ?? null, accessLevel });
    // Without this flag, threads keep the approval modes they were given.
    if (input.optionalFlag('applyToAllThreads')) resetApprovalModes(w, botId);
    // Steps are logged per computer, so a binding without a matching one leaves no entry.
    if (computer) {
      const summary = translate(
        w,
        accessLevel === 'ask'
          ? 'A bot can work here and asks before it changes anything.'
          : 'A bot can work here without asking.',
      );
      logComputerStep(w, computer.computerId, { actor: 'human', action: 'binding', summary });
    }
    return c.json({ ok: true });
  })
  .get('/computers/:id/audit', (c) => {
    const w = c.var.workspace;
    // The id isn't looked up first, so the steps of a computer that has since been removed can
    // still be requested.
    return c.json({
      rows: listComputerSteps(w, c.req.param('id'), queryNumber(c, 'limit', 200, 200)),
    });
  });

/** Cloud computers are only simulated, and only in tests. */
function requireSimulatedComputers({ settings, simulatedComputers }: Workspace) {
  if (settings.isTest) return simulatedComputers;
  throw new ApiError(404, 'not_offered', 'This engine has no computers to offer.');
}

/**
 * Every route here goes through `requireSimulatedComputers`, so outside tests none of them creates
 * or reads a computer.
 */
export const cloudComputers = new Hono<ApiEnv>()
  .post('/tolva-vps/enroll', (c) => {
    const w = c.var.workspace;
    return c.json(requireSimulatedComputers(w).enroll(w.accountId));
  })
  .post('/provisioner/provision', async (c) => {
    const w = c.var.workspace;
    const requestId = (await readInput(c)).text('requestId');
    return c.json(requireSimulatedComputers(w).provision(w.accountId, requestId));
  })
  .get('/provisioner/tenants/:id', (c) => {
    const w = c.var.workspace;
    return c.json({
      tenant: requireSimulatedComputers(w).readTenant(w.accountId, c.req.param('id')),
    });
  });

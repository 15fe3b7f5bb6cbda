import { type Context, Hono } from 'hono';
import { queryNumber, readInput } from '../base/http/input';
import { notFound, Refusal } from '../base/http/refusal';
import { phrase } from '../base/words/language';
import type { ApiEnv, Workspace } from '../context';
import { findBot } from '../homes/bots/bots';
import { followBot } from '../homes/threads/threads';
import { needConfirmedRights } from '../people/confirmRights';
import { describeMacAsComputer, listMacs, unlinkMac } from '../reach/computers/macs';
import type { Played } from '../reach/computers/playedComputers';
import { changeSshServer, listSshServers, type SshServer } from '../reach/computers/sshServers';
import { listSteps, noteStep } from '../reach/computers/steps';
import { testServer } from '../reach/computers/testServer';
import {
  listTrustedServers,
  readWorkPlace,
  setWorkPlace,
  type WorkPlace,
  workModes,
} from '../reach/computers/workPlace';
import { holdOfComputer } from '../reach/desktops/computerHold';
import { findDesktop } from '../reach/desktops/ownDesktop';

const statusOf = ({ status }: SshServer) => (status === 'reachable' ? 'online' : 'offline');

const listServers = (w: Workspace) =>
  listTrustedServers(w).map((server) => ({
    computerId: server.id,
    type: 'byo_vps',
    label: server.label,
    status: statusOf(server),
    capabilities: { liveScreen: false, humanTakeover: false, managed: false },
  }));

/** Where a bot works that was never given a place. */
const usualPlace: WorkPlace = { mode: 'auto', computerId: null, accessLevel: 'ask' };

/** All computers of the account, whichever bot asks, and where that bot works. */
export function describeComputers(w: Workspace, botId?: string) {
  const servers = listServers(w);
  const { isTest } = w.settings;
  const played = w.playedComputers
    .describe(w.accountId, findDesktop(w) !== undefined)
    .map((one) => {
      const isHeld = one.status === 'online' && holdOfComputer(w, one.computerId).heldUntil();
      return isHeld ? { ...one, status: 'takeover' } : one;
    });
  return {
    computers: [...played, ...servers, ...listMacs(w).map(describeMacAsComputer)],
    activeBinding: botId ? (readWorkPlace(w, botId) ?? usualPlace) : null,
    /** What can be got here besides servers that are reached by SSH. */
    offers: isTest ? ['cloud_computer', 'byo_vps', 'personal_bridge'] : [],
    vps: {
      configured: servers.length > 0,
      instances: servers.map(({ status }) => ({ state: status === 'online' ? 'ready' : status })),
    },
  };
}

const rowStates: Record<string, string> = {
  online: 'ready',
  takeover: 'ready',
  booting: 'starting',
  sleeping: 'asleep',
};

/** How the computer of a bot reads among the places of the others; nothing for another place. */
export function describeComputerOf(w: Workspace, botId: string) {
  const place = readWorkPlace(w, botId);
  if (place?.mode !== 'cloud_computer') return {};
  const { computers, offers } = describeComputers(w);
  const computer = computers.find(({ computerId }) => computerId === place.computerId);
  if (!computer) return { kind: offers.includes('cloud_computer') ? 'cloud' : 'vps' };
  return {
    kind: computer.type === 'byo_vps' ? 'vps' : 'cloud',
    state: rowStates[computer.status] ?? 'unreachable',
    computerId: computer.computerId,
    name: computer.label,
  };
}

type Found = { w: Workspace } & (
  | { played: Played; server?: undefined }
  | { played?: undefined; server: SshServer }
);

export function findComputer(c: Context<ApiEnv>): Found {
  const w = c.var.workspace;
  const id = c.req.param('id') ?? '';
  const played = w.playedComputers.find(w.accountId, id);
  if (played) return { w, played };
  const server = listSshServers(w).find((one) => one.id === id);
  if (!server) throw notFound('computer');
  return { w, server };
}

const findMac = (c: Context<ApiEnv>) =>
  listMacs(c.var.workspace).find(({ deviceId }) => deviceId === c.req.param('id'));

export const computerList = new Hono<ApiEnv>()
  .post('/computers/:id/wake', async (c) => {
    if (findMac(c)) throw new Refusal(400, 'not_possible', 'A Mac wakes only by itself.');
    const { w, played, server } = findComputer(c);
    if (played) return c.json(w.playedComputers.wake(played));
    const outcome = await testServer(w, server.id);
    if (outcome.server.status === 'reachable') return c.json({ status: 'online' });
    throw new Refusal(502, 'unreachable', outcome.server.problem ?? 'The server does not answer.');
  })
  .post('/computers/:id/sleep', (c) => {
    const { w, played } = findComputer(c);
    if (!played) throw new Refusal(400, 'not_possible', 'This computer cannot be put to sleep.');
    w.playedComputers.sleep(played);
    return c.json({ ok: true });
  })
  .post('/computers/:id/revoke', (c) => {
    const mac = findMac(c);
    if (mac) {
      unlinkMac(c.var.workspace, mac.deviceId);
      return c.json({ ok: true });
    }
    const { w, played, server } = findComputer(c);
    if (played) w.playedComputers.remove(played);
    if (server) changeSshServer(w, server.id, { archivedAt: w.clock.now() });
    return c.json({ ok: true });
  })
  .post('/computers/:id/binding', async (c) => {
    const w = c.var.workspace;
    const input = await readInput(c);
    const botId = input.text('botId');
    const mode = input.oneOf('mode', workModes);
    const accessLevel = input.oneOf('accessLevel', ['ask', 'full_access'] as const);
    const { computers } = describeComputers(w);
    // The page names some computer in any case; only one of the chosen kind counts.
    const kinds = mode === 'cloud_computer' ? ['cloud_computer', 'byo_vps'] : [mode];
    const computer = computers.find(
      ({ computerId, type }) => computerId === c.req.param('id') && kinds.includes(type),
    );
    const { approvalMode } = findBot(w, botId).settings;
    if (accessLevel === 'full_access') needConfirmedRights(c, botId, approvalMode, 'full');
    setWorkPlace(w, botId, { mode, computerId: computer?.computerId ?? null, accessLevel });
    if (input.optionalFlag('applyToAllThreads')) followBot(w, botId);
    if (computer) {
      const summary = phrase(
        w,
        accessLevel === 'ask'
          ? 'A bot may work here and asks before it changes anything.'
          : 'A bot may work here without asking.',
      );
      noteStep(w, computer.computerId, { actor: 'human', action: 'binding', summary });
    }
    return c.json({ ok: true });
  })
  .get('/computers/:id/audit', (c) => {
    const w = c.var.workspace;
    return c.json({ rows: listSteps(w, c.req.param('id'), queryNumber(c, 'limit', 200, 200)) });
  });

/** Computers that only a cloud of their own can give are played, and only for tests. */
function needPlayed({ settings, playedComputers }: Workspace) {
  if (settings.isTest) return playedComputers;
  throw new Refusal(404, 'not_offered', 'This engine has no computers to give away.');
}

export const playedComputers = new Hono<ApiEnv>()
  .post('/tolva-vps/enroll', (c) => {
    const w = c.var.workspace;
    return c.json(needPlayed(w).enroll(w.accountId));
  })
  .post('/provisioner/provision', async (c) => {
    const w = c.var.workspace;
    const requestId = (await readInput(c)).text('requestId');
    return c.json(needPlayed(w).provision(w.accountId, requestId));
  })
  .get('/provisioner/tenants/:id', (c) => {
    const w = c.var.workspace;
    return c.json({ tenant: needPlayed(w).readTenant(w.accountId, c.req.param('id')) });
  });

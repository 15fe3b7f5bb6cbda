// How to add an area: write `routes/<area>.ts` that exports a `new Hono<ApiEnv>()` with the paths
// of that area (without `/api`), and add it to the list below with the permission that its
// changes need (`people/access.ts`); reading needs only a session. Single calls that need another
// permission follow in the same entry. A handler finds the data of its caller in
// `c.var.workspace` and passes it to the functions of `workspaces/`. It reads the body with
// `readInput`, throws an `ApiError` if it must refuse, and answers with `c.json`. New tables are
// a new entry at the end of `base/database/migrations.ts`. Simulated outside services are in
// `integrations/simulated/`.
import { Hono } from 'hono';
import type { ApiEnv } from '../context';
import { type Permission, requirePermission } from '../people/access';
import { agents } from './agents';
import { appTriggers } from './appTriggers';
import { backup } from './backup';
import { botData } from './botData';
import { bots } from './bots';
import { branches } from './branches';
import { bridge } from './bridge';
import { browser } from './browser';
import { cards } from './cards';
import { cloudSignIn } from './cloudSignIn';
import { cloudComputers, computerList } from './computerList';
import { computers } from './computers';
import { connections } from './connections';
import { connectorMint } from './connectorMint';
import { conversationTools } from './conversationTools';
import { email } from './email';
import { events } from './events';
import { files } from './files';
import { github } from './github';
import { health } from './health';
import { inbox } from './inbox';
import { predecessor } from './kovaImport';
import { library } from './library';
import { liveScreen } from './liveScreen';
import { macs } from './macs';
import { mcp, mcpSignInCallback } from './mcp';
import { media } from './media';
import { memory } from './memory';
import { messages } from './messages';
import { migration } from './migration';
import { modelGroups } from './modelGroups';
import { mutations } from './mutations';
import { overview } from './overview';
import { packages } from './packages';
import { passkeySignIn, passkeys } from './passkeys';
import { providers } from './providers';
import { qrApproval, qrSignIn } from './qrSignIn';
import { remoteAccess } from './remoteAccess';
import { reports } from './reports';
import { rooms } from './rooms';
import { routines } from './routines';
import { screenSessions } from './screenSessions';
import { search } from './search';
import { servers } from './servers';
import { devices, session } from './session';
import { setupImport } from './setupImport';
import { sharedFolders } from './sharedFolders';
import { shares } from './shares';
import { grants, invites } from './sharing';
import { publicShowcase, showcase } from './showcase';
import { skills } from './skills';
import { speech } from './speech';
import { starter } from './starter';
import { storage } from './storage';
import { teamMemory } from './teamMemory';
import { telegramLink, telegramSignIn } from './telegram';
import { threads } from './threads';
import { updates } from './updates';
import { upgrades } from './upgrades';
import { usage } from './usage';
import { vault } from './vault';
import { live } from './voiceCalls';
import { webhooks } from './webhooks';

type Area = [changes: Permission, calls: Hono<ApiEnv>, but?: Record<string, Permission>];

const areas: Area[] = [
  [
    'admin',
    devices,
    {
      'POST /auth/stream-ticket': 'client',
      // These need only the permission `client`: a device can only pass on permissions that it
      // has itself.
      'POST /auth/pairing': 'client',
      'DELETE /auth/pairing/:id': 'client',
      'POST /auth/pairing/:id/revoke': 'client',
      'POST /cloud-auth/tenant/ensure': 'client',
    },
  ],
  ['computer', remoteAccess, { 'GET /outside': 'computer' }],
  // As with a pairing code, a device can only pass on permissions that it has itself.
  ['client', qrApproval],
  ['client', telegramLink],
  ['admin', passkeys],
  ['client', events],
  ['admin', bots],
  ['client', botData],
  ['client', threads],
  ['client', messages],
  ['client', branches],
  ['client', cards],
  ['client', conversationTools],
  ['client', files],
  ['admin', routines, { 'POST /routines/:id/run': 'client' }],
  [
    'computer',
    agents,
    {
      // These paths also serve model providers, for which the permission `admin` is enough.
      'POST /instances/:id/:action{check|refresh-models}': 'admin',
      'PATCH /instances/:id': 'admin',
      'POST /instances/:id/auth/sign-out': 'admin',
      'GET /cli-candidates': 'computer',
    },
  ],
  ['admin', providers],
  ['admin', modelGroups],
  ['admin', computers],
  ['client', browser],
  ['client', live, { 'PATCH /live/settings': 'admin' }],
  [
    'admin',
    liveScreen,
    {
      'GET /live-screen/:session/desktop': 'admin',
      'GET /live-screen/:session/socket': 'admin',
    },
  ],
  [
    'admin',
    screenSessions,
    { 'GET /computers/:id/latest-frame': 'admin', 'GET /computers/:id/screen/ws/:sid': 'admin' },
  ],
  ['admin', computerList],
  ['admin', cloudComputers],
  ['admin', packages],
  ['admin', sharedFolders, { 'GET /computers/:id/files': 'admin' }],
  ['computer', servers],
  ['admin', macs],
  ['admin', bridge],
  ['client', inbox],
  ['admin', vault],
  ['admin', memory],
  ['admin', teamMemory],
  ['admin', media, { 'POST /tts/speak': 'client' }],
  ['client', speech],
  ['admin', library],
  ['admin', skills],
  ['admin', email],
  ['admin', github],
  ['admin', connections],
  ['client', mutations],
  ['computer', connectorMint],
  ['admin', mcp],
  ['admin', overview],
  ['client', search],
  ['client', shares],
  ['admin', showcase, { 'POST /marketplace/listings/:slug/report': 'client' }],
  [
    'admin',
    rooms,
    {
      'POST /rooms/presence': 'client',
      'POST /rooms/:id/messages': 'client',
      'POST /rooms/:id/read': 'client',
      'POST /rooms/:id/catchup': 'client',
      'POST /rooms/:id/turns/:turnId/stop': 'client',
      'POST /rooms/:id/turns/:turnId/retry': 'client',
      'POST /rooms/:id/turns/:turnId/c9': 'client',
      'POST /rooms/:id/memory': 'client',
      'POST /rooms/:id/memory/:memoryId/revoke': 'client',
      'POST /rooms/:id/memory/:memoryId/review': 'client',
      'POST /rooms/:id/topup-request': 'client',
      'POST /rooms/:id/concierge/request': 'client',
    },
  ],
  ['admin', invites, { 'GET /bot-invites/sponsor/dashboard': 'admin' }],
  ['admin', grants, { 'POST /access-requests': 'client' }],
  [
    'admin',
    backup,
    {
      'GET /workspace-backup/export-jobs/:id': 'admin',
      'GET /workspace-backup/download/:id': 'admin',
    },
  ],
  ['admin', migration],
  ['client', updates],
  ['computer', reports, { 'POST /tolva-reports/submit': 'client', 'POST /feedback': 'client' }],
  ['admin', storage],
  ['admin', upgrades],
  ['computer', predecessor],
  [
    'computer',
    setupImport,
    { 'GET /setup-import': 'computer', 'GET /setup-import/grok/connector': 'computer' },
  ],
  ['admin', usage],
  ['admin', starter],
  ['admin', webhooks],
  ['admin', appTriggers],
];

/** These routes work without a session. */
export const publicApi = new Hono<ApiEnv>()
  .route('/', health)
  .route('/', session)
  .route('/', cloudSignIn)
  .route('/', passkeySignIn)
  .route('/', qrSignIn)
  .route('/', publicShowcase)
  .route('/', telegramSignIn)
  .route('/', mcpSignInCallback);

export const api = new Hono<ApiEnv>();
/** The permission that each route requires, by method and path. */
export const permissions = new Map<string, Permission>();

for (const [changes, calls, but = {}] of areas) {
  for (const { method, path, handler } of calls.routes) {
    const name = `${method} ${path}`;
    const right = but[name] ?? (method === 'GET' ? 'client' : changes);
    permissions.set(name, right);
    api.on(method, path, requirePermission(right), handler);
  }
  const unknown = Object.keys(but).find((name) => !permissions.has(name));
  if (unknown) throw new Error(`Permissions are set for a route that does not exist: ${unknown}`);
}

// How to add an area: write `routes/<area>.ts` that exports `new Hono<ApiEnv>()` with the paths of
// that area (without `/api`), and put it into the list below with the right that its changes need
// (`people/access.ts`); reading needs no more than a session. Single calls that need another right
// stand behind it. A handler finds its caller's data in `c.var.workspace` and hands it to the
// functions of `homes/`; it reads a body with `readInput`, throws a `Refusal` where it must say no,
// and answers with `c.json`. New tables become a new entry at the end of `base/database/schema.ts`.
// Stand-ins for outside services live in `reach/played/`.
import { Hono } from 'hono';
import type { ApiEnv } from '../context';
import { door, type Right } from '../people/access';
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
import { computerList, playedComputers } from './computerList';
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
import { library } from './library';
import { live } from './live';
import { liveScreen } from './liveScreen';
import { macs } from './macs';
import { mcp, mcpReturn } from './mcp';
import { media } from './media';
import { memory } from './memory';
import { messages } from './messages';
import { migration } from './migration';
import { modelGroups } from './modelGroups';
import { mutations } from './mutations';
import { outside } from './outside';
import { overview } from './overview';
import { packages } from './packages';
import { passkeyAnswers, passkeys } from './passkeys';
import { predecessor } from './predecessor';
import { providers } from './providers';
import { qrApproval, qrSignIn } from './qrSignIn';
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
import { webhooks } from './webhooks';

type Area = [changes: Right, calls: Hono<ApiEnv>, but?: Record<string, Right>];

const areas: Area[] = [
  [
    'admin',
    devices,
    {
      'POST /auth/stream-ticket': 'client',
      // A device gives away no more than it has.
      'POST /auth/pairing': 'client',
      'DELETE /auth/pairing/:id': 'client',
      'POST /auth/pairing/:id/revoke': 'client',
      'POST /cloud-auth/tenant/ensure': 'client',
    },
  ],
  ['computer', outside, { 'GET /outside': 'computer' }],
  // As with a pairing code, a device gives away no more than it has.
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
      // The providers answer under these paths as well.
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
  ['admin', playedComputers],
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

/** Paths that answer also without a valid session. */
export const openApi = new Hono<ApiEnv>()
  .route('/', health)
  .route('/', session)
  .route('/', cloudSignIn)
  .route('/', passkeyAnswers)
  .route('/', qrSignIn)
  .route('/', publicShowcase)
  .route('/', telegramSignIn)
  .route('/', mcpReturn);

export const api = new Hono<ApiEnv>();
/** What each call needs, by its method and path. */
export const rights = new Map<string, Right>();

for (const [changes, calls, but = {}] of areas) {
  for (const { method, path, handler } of calls.routes) {
    const name = `${method} ${path}`;
    const right = but[name] ?? (method === 'GET' ? 'client' : changes);
    rights.set(name, right);
    api.on(method, path, door(right), handler);
  }
  const unknown = Object.keys(but).find((name) => !rights.has(name));
  if (unknown) throw new Error(`No call is named ${unknown}.`);
}

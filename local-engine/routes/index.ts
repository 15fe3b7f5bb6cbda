// How to add an area: write `routes/<area>.ts` that exports `new Hono<ApiEnv>()` with the paths of
// that area (without `/api`), and put it into the list below. A handler finds its caller's data in
// `c.var.workspace` and hands it to the functions of `homes/`; it reads a body with `readInput`,
// throws a `Refusal` where it must say no, and answers with `c.json`. New tables become a new entry
// at the end of `base/database/schema.ts`. Stand-ins for outside services live in `reach/played/`.
import { Hono } from 'hono';
import type { ApiEnv } from '../context';
import { agents } from './agents';
import { appTriggers } from './appTriggers';
import { backup } from './backup';
import { botData } from './botData';
import { bots } from './bots';
import { branches } from './branches';
import { bridge } from './bridge';
import { browser } from './browser';
import { cards } from './cards';
import { computerList, playedComputers } from './computerList';
import { computers } from './computers';
import { connections } from './connections';
import { connectorMint } from './connectorMint';
import { conversationTools } from './conversationTools';
import { email } from './email';
import { events } from './events';
import { files } from './files';
import { github } from './github';
import { inbox } from './inbox';
import { library } from './library';
import { live } from './live';
import { liveScreen } from './liveScreen';
import { macs } from './macs';
import { mcp, mcpReturn } from './mcp';
import { media } from './media';
import { memory } from './memory';
import { messages } from './messages';
import { modelGroups } from './modelGroups';
import { mutations } from './mutations';
import { overview } from './overview';
import { packages } from './packages';
import { passkeys } from './passkeys';
import { providers } from './providers';
import { routines } from './routines';
import { screenSessions } from './screenSessions';
import { search } from './search';
import { servers } from './servers';
import { devices, session } from './session';
import { sharedFolders } from './sharedFolders';
import { shares } from './shares';
import { skills } from './skills';
import { speech } from './speech';
import { starter } from './starter';
import { teamMemory } from './teamMemory';
import { threads } from './threads';
import { usage } from './usage';
import { vault } from './vault';
import { webhooks } from './webhooks';

const areas = [
  devices,
  passkeys,
  events,
  bots,
  botData,
  threads,
  messages,
  branches,
  cards,
  conversationTools,
  files,
  routines,
  agents,
  providers,
  modelGroups,
  computers,
  browser,
  live,
  liveScreen,
  screenSessions,
  computerList,
  playedComputers,
  packages,
  sharedFolders,
  servers,
  macs,
  bridge,
  inbox,
  vault,
  memory,
  teamMemory,
  media,
  speech,
  library,
  skills,
  email,
  github,
  connections,
  mutations,
  connectorMint,
  mcp,
  overview,
  search,
  shares,
  backup,
  usage,
  starter,
  webhooks,
  appTriggers,
];

/** Paths that answer also without a valid session. */
export const openApi = new Hono<ApiEnv>().route('/', session).route('/', mcpReturn);

export const api = new Hono<ApiEnv>();
for (const area of areas) api.route('/', area);

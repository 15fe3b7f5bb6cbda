import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { Patience as DatabasePatience } from './base/database/database';
import { type Desktop, parseDesktopAddress } from './reach/desktops/openDesktop';
import { type MailSender, parseMailSender } from './reach/mail/postbox';
import type { Patience } from './reach/models/patience';
import { CAP_FIELDS, type SpendLimits, STOP_RULES, type StopRule } from './reach/models/spendCaps';

export interface Settings {
  port: number;
  dataFolder: string;
  clientFolder: string;
  /** The program that reads from services without an MCP server of their own. */
  runnerPath: string;
  /** The program that reads what strangers have written. */
  readerPath: string;
  /** Further names under which the app may be asked for, besides 127.0.0.1 and localhost. */
  hosts: string[];
  /** The origins of the pages that phone apps show; these open streams here. */
  phonePages?: string[];
  /** Also switched on by a call that came through a proxy which hides who asks. */
  needsSignIn: boolean;
  /** Whether every address may open an account by e-mail, also without an invitation. */
  isOpen: boolean;
  /** Whether the engine's own bots in the showcase answer visitors on the owner's model. */
  paysForDemos?: boolean;
  /** Whether to go on without the saved passwords whose key is lost. */
  forgetsPasswords?: boolean;
  /** How long the database waits. */
  databasePatience?: DatabasePatience;
  /** Absent: codes by e-mail stand in the log. */
  mailSender?: MailSender | undefined;
  isTest: boolean;
  isFast: boolean;
  /** Where model servers of this computer are looked for. */
  localServers: { id: string; name: string; url: string }[];
  github: {
    /** By which GitHub knows this engine; without it people sign in with a token. */
    clientId: string;
    /** Where a test plays GitHub. */
    playedAt?: string;
  };
  /** The token of the bot in Telegram that opens the Mini App. Without it nobody comes in that way. */
  telegramBot?: string | undefined;
  /** Where the makers of models are asked instead of at their own addresses. */
  makersUrl?: string | undefined;
  /** How long a silent model is waited for, where a test cannot wait so long. */
  patience?: Patience;
  /** Who takes requests for packages. Without an address none are taken. */
  waitlistUrl?: string | undefined;
  /** Where the predecessor app keeps its data. */
  kovaFolder?: string | undefined;
  /** Where other programs of this computer's owner keep their settings. */
  homeFolder?: string | undefined;
  /** The desktop of the live screen. */
  desktop?: Desktop | undefined;
  /** Who takes reports of faults. Without an address none are sent. */
  reportsUrl?: string | undefined;
  /** Where a test plays the network at home and the one of Tailscale. */
  homeAddresses?: string[] | undefined;
  tailnetPort?: number | undefined;
  /** Spending caps that hold whatever is saved. */
  pinnedCaps?: { stops?: StopRule; server: SpendLimits };
}

const usualServers = [
  { id: 'ollama', name: 'Ollama', url: 'http://127.0.0.1:11434/v1' },
  { id: 'lmstudio', name: 'LM Studio', url: 'http://127.0.0.1:1234/v1' },
];

/** Refuses every connection. */
const NOWHERE = 'http://127.0.0.1:9';

const folder = dirname(fileURLToPath(import.meta.url));

function readPinnedCaps(env: NodeJS.ProcessEnv): Settings['pinnedCaps'] {
  const server: SpendLimits = {};
  for (const field of CAP_FIELDS) {
    const name = `TOLVA_CAP_${field.replace(/[A-Z]/, '_$&').toUpperCase()}`;
    const text = env[name];
    if (!text) continue;
    if (!(Number(text) >= 0)) throw new Error(`${name} must be a number from 0 on, not "${text}".`);
    server[field] = Number(text);
  }
  const rule = env.TOLVA_CAP_STOPS;
  const stops = STOP_RULES.find((one) => one === rule);
  if (rule && !stops) {
    throw new Error(`TOLVA_CAP_STOPS must be one of ${STOP_RULES.join(', ')}, not "${rule}".`);
  }
  return { stops, server };
}

function readDesktop({ TOLVA_VNC, TOLVA_VNC_PASSWORD_FILE }: NodeJS.ProcessEnv) {
  if (!TOLVA_VNC) return undefined;
  const desktop = parseDesktopAddress(TOLVA_VNC);
  if (!desktop) throw new Error(`TOLVA_VNC must be host:port, not "${TOLVA_VNC}".`);
  const file = TOLVA_VNC_PASSWORD_FILE;
  return { ...desktop, password: file && readFileSync(file, 'utf8').trimEnd() };
}

function readMailSender({ TOLVA_MAIL_SERVER, TOLVA_MAIL_FROM }: NodeJS.ProcessEnv) {
  if (!TOLVA_MAIL_SERVER) return undefined;
  const sender = parseMailSender(TOLVA_MAIL_SERVER, TOLVA_MAIL_FROM);
  // The address holds a password, so it is not repeated.
  if (sender) return sender;
  throw new Error(
    'TOLVA_MAIL_SERVER must be like smtps://name:password@mail.example.org, and TOLVA_MAIL_FROM an address when the name is none.',
  );
}

/** Where an app of that name keeps its data on each system. */
function usualKovaFolder({ APPDATA, XDG_DATA_HOME }: NodeJS.ProcessEnv): string {
  const home = homedir();
  if (process.platform === 'darwin') return join(home, 'Library', 'Application Support', 'Kova');
  if (process.platform === 'win32') return join(APPDATA || home, 'Kova');
  return join(XDG_DATA_HOME || join(home, '.local', 'share'), 'kova');
}

const readList = (text = ''): string[] =>
  text
    .split(',')
    .map((name) => name.trim().toLowerCase())
    .filter(Boolean);

/** The built engine lies in `dist/engine`, the client beside it and the data beside `dist`. */
export function readSettings(env: NodeJS.ProcessEnv): Settings {
  const port = Number(env.PORT || 18899);
  if (!Number.isInteger(port) || port < 0 || port > 65535) {
    throw new Error(`PORT must be a number up to 65535, not "${env.PORT}".`);
  }
  const isTest = env.TOLVA_TEST === '1';
  return {
    port,
    dataFolder: env.TOLVA_DATA || join(folder, '..', '..', 'data'),
    clientFolder: env.TOLVA_CLIENT || join(folder, '..', 'client'),
    runnerPath: join(folder, 'tolva-openapi-mcp-runner.mjs'),
    readerPath: join(folder, 'foreignReader.js'),
    hosts: readList(env.TOLVA_HOSTS),
    phonePages: readList(env.TOLVA_PHONE_PAGES),
    needsSignIn: env.TOLVA_SIGN_IN === '1',
    isOpen: env.TOLVA_OPEN_SIGN_UP === '1',
    paysForDemos: env.TOLVA_PAY_FOR_DEMOS === '1',
    forgetsPasswords: env.TOLVA_NEW_KEY === '1',
    mailSender: readMailSender(env),
    isTest,
    isFast: isTest && env.TOLVA_PACE === 'fast',
    // A test sees only what it has set up itself.
    localServers: isTest ? [] : usualServers,
    github: isTest
      ? { clientId: 'test', playedAt: env.TOLVA_GITHUB }
      : { clientId: env.TOLVA_GITHUB_CLIENT ?? '' },
    telegramBot: env.TOLVA_TELEGRAM_BOT || undefined,
    makersUrl: isTest ? env.TOLVA_MAKERS || NOWHERE : undefined,
    homeAddresses: isTest ? (env.TOLVA_HOME_ADDRESS?.split(',') ?? []) : undefined,
    tailnetPort: isTest ? Number(env.TOLVA_TAILNET_PORT || 443) : undefined,
    waitlistUrl: env.TOLVA_WAITLIST || undefined,
    kovaFolder: env.TOLVA_KOVA || (isTest ? undefined : usualKovaFolder(env)),
    homeFolder: isTest ? env.TOLVA_HOME : homedir(),
    desktop: readDesktop(env),
    reportsUrl: env.TOLVA_REPORTS || undefined,
    pinnedCaps: readPinnedCaps(env),
  };
}

import { readFileSync } from 'node:fs';
import { homedir } from 'node:os';
import { dirname, join, resolve } from 'node:path';
import { fileURLToPath } from 'node:url';
import type { DatabaseTimeouts } from './base/database/database';
import { StartFailure } from './base/startFailure';
import { type Desktop, parseDesktopAddress } from './integrations/desktops/openDesktop';
import { type MailSender, parseMailSender } from './integrations/mail/mailer';
import type { ResponseTimeouts } from './integrations/models/responseTimeouts';
import {
  CAP_FIELDS,
  type SpendLimits,
  STOP_RULES,
  type StopRule,
} from './workspaces/settings/spendRules';

export interface Settings {
  port: number;
  dataFolder: string;
  clientFolder: string;
  /** The path of the program that runs services with a web API but without an MCP server. */
  runnerPath: string;
  /** The path of the program that reads untrusted files, such as PDFs. */
  readerPath: string;
  /** The path of the program that works on the tables of bots. */
  tablesPath: string;
  /** Further host names of the app, besides 127.0.0.1 and localhost. */
  hosts: string[];
  /** The origins of the pages in phone apps, which may open event streams. */
  phonePages?: string[];
  /** Whether everybody must sign in, the owner on the engine's own computer included. */
  needsSignIn: boolean;
  /** Whether any e-mail address may open an account without an invitation. */
  isSignUpOpen: boolean;
  /** Whether the engine's own bots in the showcase answer visitors with the owner's model. */
  paysForDemos?: boolean;
  /** Whether to start without the saved passwords when their key is lost. */
  forgetsPasswords?: boolean;
  databaseTimeouts?: DatabaseTimeouts;
  /** Without it, sign-in codes are written to the log. */
  mailSender?: MailSender | undefined;
  isTest: boolean;
  isFast: boolean;
  /** The model servers to look for on this computer. */
  localServers: { id: string; name: string; url: string }[];
  github: {
    /** The OAuth client id at GitHub. Without it people connect GitHub with a token. */
    clientId: string;
    /** The address of a simulated GitHub. */
    testUrl?: string;
  };
  /**
   * The token of the Telegram bot that opens the Mini App. Without it, signing in with Telegram
   * is off.
   */
  telegramBot?: string | undefined;
  /** Tests set it to replace the addresses of all model providers. */
  testProviderUrl?: string | undefined;
  /** How long to wait for a silent model. Only tests set it. */
  modelTimeouts?: ResponseTimeouts;
  /**
   * The address that receives users' requests for paid plans. Without it the client offers no
   * paid plans.
   */
  waitlistUrl?: string | undefined;
  /** The data folder of Kova, the app before Tolva. */
  kovaFolder?: string | undefined;
  /** The home folder in which other programs of the computer's owner keep their settings. */
  homeFolder?: string | undefined;
  /** The remote desktop that the live screen shows by default. */
  desktop?: Desktop | undefined;
  /** The address that receives crash reports and feedback. Without it none are sent. */
  reportsUrl?: string | undefined;
  /** Tests set these to simulate the home network and Tailscale. */
  homeAddresses?: string[] | undefined;
  tailnetPort?: number | undefined;
  /** Spending caps from the environment. The settings page cannot change them. */
  pinnedCaps?: { stops?: StopRule; server: SpendLimits };
}

const defaultLocalServers = [
  { id: 'ollama', name: 'Ollama', url: 'http://127.0.0.1:11434/v1' },
  { id: 'lmstudio', name: 'LM Studio', url: 'http://127.0.0.1:1234/v1' },
];

/**
 * Replaces the address of all model providers in tests that set no other. Nothing listens on this
 * port, so no request reaches a real provider.
 */
const UNREACHABLE_URL = 'http://127.0.0.1:9';

const engineFolder = dirname(fileURLToPath(import.meta.url));

function readPinnedCaps(env: NodeJS.ProcessEnv): Settings['pinnedCaps'] {
  const server: SpendLimits = {};
  for (const field of CAP_FIELDS) {
    const name = `TOLVA_CAP_${field.replace(/[A-Z]/, '_$&').toUpperCase()}`;
    const text = env[name];
    if (!text) continue;
    if (!(Number(text) >= 0))
      throw new StartFailure(`${name} must be 0 or a positive number, not "${text}".`);
    server[field] = Number(text);
  }
  const rule = env.TOLVA_CAP_STOPS;
  const stops = STOP_RULES.find((one) => one === rule);
  if (rule && !stops) {
    throw new StartFailure(
      `TOLVA_CAP_STOPS must be one of ${STOP_RULES.join(', ')}, not "${rule}".`,
    );
  }
  return { stops, server };
}

function readDesktop({ TOLVA_VNC, TOLVA_VNC_PASSWORD_FILE }: NodeJS.ProcessEnv) {
  if (!TOLVA_VNC) return undefined;
  const desktop = parseDesktopAddress(TOLVA_VNC);
  if (!desktop) throw new StartFailure(`TOLVA_VNC must be host:port, not "${TOLVA_VNC}".`);
  return { ...desktop, password: readPasswordFile(TOLVA_VNC_PASSWORD_FILE) };
}

function readPasswordFile(file: string | undefined): string | undefined {
  try {
    return file && readFileSync(file, 'utf8').trimEnd();
  } catch (error) {
    const { code } = error as NodeJS.ErrnoException;
    throw new StartFailure(`TOLVA_VNC_PASSWORD_FILE: the file "${file}" cannot be read (${code}).`);
  }
}

function readMailSender({ TOLVA_MAIL_SERVER, TOLVA_MAIL_FROM }: NodeJS.ProcessEnv) {
  if (!TOLVA_MAIL_SERVER) return undefined;
  const sender = parseMailSender(TOLVA_MAIL_SERVER, TOLVA_MAIL_FROM);
  // The address contains a password, so the error must not repeat it.
  if (sender) return sender;
  throw new StartFailure(
    'TOLVA_MAIL_SERVER must look like smtps://name:password@mail.example.org. If the name is not an email address, set TOLVA_MAIL_FROM.',
  );
}

/**
 * Returns where Kova, the app before Tolva, stores its data by default on each operating system.
 */
function defaultKovaFolder({ APPDATA, XDG_DATA_HOME }: NodeJS.ProcessEnv): string {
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

/**
 * The built engine is in `dist/engine`, the client beside it, and the data folder beside `dist`.
 */
export function readSettings(env: NodeJS.ProcessEnv): Settings {
  const port = Number(env.PORT || 18899);
  if (!Number.isInteger(port) || port < 0 || port > 65535) {
    throw new StartFailure(`PORT must be a number up to 65535, not "${env.PORT}".`);
  }
  const isTest = env.TOLVA_TEST === '1';
  return {
    port,
    dataFolder: resolve(env.TOLVA_DATA || join(engineFolder, '..', '..', 'data')),
    clientFolder: env.TOLVA_CLIENT || join(engineFolder, '..', 'client'),
    runnerPath: join(engineFolder, 'tolva-openapi-mcp-runner.mjs'),
    readerPath: join(engineFolder, 'fileReaderProcess.js'),
    tablesPath: join(engineFolder, 'tablesProcess.js'),
    hosts: readList(env.TOLVA_HOSTS),
    phonePages: readList(env.TOLVA_PHONE_PAGES),
    needsSignIn: env.TOLVA_SIGN_IN === '1',
    isSignUpOpen: env.TOLVA_OPEN_SIGN_UP === '1',
    paysForDemos: env.TOLVA_PAY_FOR_DEMOS === '1',
    forgetsPasswords: env.TOLVA_NEW_KEY === '1',
    mailSender: readMailSender(env),
    isTest,
    isFast: isTest && env.TOLVA_PACE === 'fast',
    // A test finds only the servers that it starts itself.
    localServers: isTest ? [] : defaultLocalServers,
    github: isTest
      ? { clientId: 'test', testUrl: env.TOLVA_GITHUB }
      : { clientId: env.TOLVA_GITHUB_CLIENT ?? '' },
    telegramBot: env.TOLVA_TELEGRAM_BOT || undefined,
    testProviderUrl: isTest ? env.TOLVA_MAKERS || UNREACHABLE_URL : undefined,
    homeAddresses: isTest ? (env.TOLVA_HOME_ADDRESS?.split(',') ?? []) : undefined,
    tailnetPort: isTest ? Number(env.TOLVA_TAILNET_PORT || 443) : undefined,
    waitlistUrl: env.TOLVA_WAITLIST || undefined,
    kovaFolder: env.TOLVA_KOVA || (isTest ? undefined : defaultKovaFolder(env)),
    homeFolder: isTest ? env.TOLVA_HOME : homedir(),
    desktop: readDesktop(env),
    reportsUrl: env.TOLVA_REPORTS || undefined,
    pinnedCaps: readPinnedCaps(env),
  };
}

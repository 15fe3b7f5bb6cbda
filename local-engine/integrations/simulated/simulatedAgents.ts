import { newId } from '../../base/ids';
import { practiceInstance } from '../models/practice';

interface Agent {
  id: string;
  name: string;
  driver: string;
  /** How the user signs in to the subscription. Absent if the installed program is enough. */
  way?: 'paste-code' | 'device-code' | 'callback-url' | 'browser';
  /** The program that must be installed on this computer. */
  program?: string;
  isInstalled: boolean;
  isSignedIn: boolean;
}

interface SignInFlow {
  agent: Agent;
  /** The code that the sign-in page shows for Tolva. */
  code: string;
  phase: 'waiting' | 'succeeded' | 'cancelled';
}

const supportedAgents: Pick<Agent, 'id' | 'name' | 'driver' | 'way' | 'program'>[] = [
  { id: 'claude', name: 'Claude', driver: 'claudeAgent', way: 'paste-code' },
  { id: 'codex', name: 'ChatGPT / Codex', driver: 'codexAgent', way: 'device-code' },
  { id: 'grok', name: 'Grok', driver: 'grokAgent', way: 'browser' },
  {
    id: 'antigravity',
    name: 'Antigravity',
    driver: 'antigravityAgent',
    way: 'callback-url',
    program: 'antigravity',
  },
  { id: 'kiro', name: 'Kiro', driver: 'kiroAgent', program: 'kiro-cli' },
];

const DOWNLOAD_BYTES = 90_000_000;

/**
 * Simulates agents that run in the clouds of their providers or are programs of their own, one
 * for each way to connect. They exist only after a test has enabled them. A connected agent
 * responds like the practice bot.
 */
export class SimulatedAgents {
  signIn: 'in-app' | 'terminal' = 'in-app';
  private list: Agent[] = [];
  private readonly flows = new Map<string, SignInFlow>();
  private downloaded: number | null = null;
  private endDownload = () => {};

  enable(signIn: SimulatedAgents['signIn'] = 'in-app'): void {
    this.signIn = signIn;
    this.list = supportedAgents.map((agent) => ({
      ...agent,
      isInstalled: !agent.program,
      isSignedIn: false,
    }));
  }

  find(id: string): Agent | undefined {
    return this.list.find((agent) => agent.id === id);
  }

  isReady(id: string): boolean {
    const agent = this.find(id);
    return agent?.isInstalled === true && (!agent.way || agent.isSignedIn);
  }

  /** Adds another account of the same provider. */
  add(kind: string, name: string): Agent | undefined {
    const driver = kind === 'chatgpt' ? 'codexAgent' : `${kind}Agent`;
    const first = this.list.find((agent) => agent.driver === driver);
    const added = first && { ...first, id: `${first.id}-${newId()}`, name, isSignedIn: false };
    if (added) this.list.push(added);
    return added;
  }

  describe() {
    return this.list.map(({ id, name, driver, way, program, isInstalled, isSignedIn }) => ({
      instanceId: id,
      displayName: name,
      driverKind: driver,
      access: 'subscription',
      ...(program && {
        cliDefault: program,
        install: {
          command: { linux: `install ${program}` },
          managed: { label: name, downloadBytes: DOWNLOAD_BYTES },
          server: { package: program },
        },
      }),
      snapshot: {
        state: isInstalled ? 'available' : 'unavailable',
        missing: !isInstalled,
        installing: this.downloaded !== null && !isInstalled,
        ...(way && { authenticated: isSignedIn }),
      },
      authentication: way ? { method: way, signOut: true } : null,
      models: this.isReady(id) ? practiceInstance.models : { default: '', options: [] },
    }));
  }

  startSignIn(agent: Agent): string {
    const flowId = newId();
    this.flows.set(flowId, { agent, code: `${newId()}#${newId()}`, phase: 'waiting' });
    return flowId;
  }

  flow(flowId: string): SignInFlow | undefined {
    return this.flows.get(flowId);
  }

  /**
   * Simulates the sign-in page of the provider, and returns what it shows: a code, a callback URL
   * or a message.
   */
  openSignInPage({ agent, code }: SignInFlow): string {
    if (agent.way === 'paste-code') return code;
    if (agent.way === 'callback-url') return `http://localhost:1455/?code=${code}`;
    return 'You are signed in. Go back to Tolva.';
  }

  endSignIn(flow: SignInFlow, phase: 'succeeded' | 'cancelled'): void {
    if (flow.phase !== 'waiting') return;
    flow.phase = phase;
    if (phase === 'succeeded') flow.agent.isSignedIn = true;
  }

  /** Each request for the progress downloads another third, until the installation is complete. */
  readInstallProgress() {
    if (this.downloaded === null) return { installing: false };
    this.downloaded += DOWNLOAD_BYTES / 3;
    if (this.downloaded >= DOWNLOAD_BYTES) this.endDownload();
    const step = { phase: 'downloading', bytes: this.downloaded, total: DOWNLOAD_BYTES };
    return { installing: true, step };
  }

  async install(agent: Agent): Promise<void> {
    this.downloaded = 0;
    await new Promise<void>((resolve) => {
      this.endDownload = resolve;
    });
    this.downloaded = null;
    agent.isInstalled = true;
  }
}

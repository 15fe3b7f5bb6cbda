import { newId } from '../../base/ids';
import { practiceInstance } from '../models/practice';

interface Agent {
  id: string;
  name: string;
  driver: string;
  /** How its subscription is signed in to; without it the program is enough. */
  way?: 'paste-code' | 'device-code' | 'callback-url' | 'browser';
  /** What has to lie on this computer. */
  program?: string;
  isInstalled: boolean;
  isSignedIn: boolean;
}

interface Flow {
  agent: Agent;
  /** What the maker's page gives for Tolva. */
  code: string;
  phase: 'waiting' | 'succeeded' | 'cancelled';
}

const offered: Pick<Agent, 'id' | 'name' | 'driver' | 'way' | 'program'>[] = [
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

const DOWNLOAD = 90_000_000;

/**
 * Stands in for agents that live in the clouds of their makers or are programs of their own, one
 * for each way to connect. There are none until a test offers them. A connected one answers as the
 * practice bot does.
 */
export class Agents {
  signIn: 'in-app' | 'terminal' = 'in-app';
  private list: Agent[] = [];
  private readonly flows = new Map<string, Flow>();
  private downloaded: number | null = null;
  private endDownload = () => {};

  offer(signIn: Agents['signIn'] = 'in-app'): void {
    this.signIn = signIn;
    this.list = offered.map((agent) => ({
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

  /** One more account of the same maker. */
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
          managed: { label: name, downloadBytes: DOWNLOAD },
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

  start(agent: Agent): string {
    const flowId = newId();
    this.flows.set(flowId, { agent, code: `${newId()}#${newId()}`, phase: 'waiting' });
    return flowId;
  }

  flow(flowId: string): Flow | undefined {
    return this.flows.get(flowId);
  }

  /** The maker's page: whoever opens it is signed in there, and may have something to bring back. */
  open({ agent, code }: Flow): string {
    if (agent.way === 'paste-code') return code;
    if (agent.way === 'callback-url') return `http://localhost:1455/?code=${code}`;
    return 'You are signed in. Go back to Tolva.';
  }

  end(flow: Flow, phase: 'succeeded' | 'cancelled'): void {
    if (flow.phase !== 'waiting') return;
    flow.phase = phase;
    if (phase === 'succeeded') flow.agent.isSignedIn = true;
  }

  /** Each look at the progress finds a third more, and the last one all of it. */
  progress() {
    if (this.downloaded === null) return { installing: false };
    this.downloaded += DOWNLOAD / 3;
    if (this.downloaded >= DOWNLOAD) this.endDownload();
    const step = { phase: 'downloading', bytes: this.downloaded, total: DOWNLOAD };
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

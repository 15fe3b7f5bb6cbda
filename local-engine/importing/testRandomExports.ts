import { createZip } from '../../src/migration/testing/writeZip';
import { makeRandom, pick, type Random } from '../bot/turn/testWatchedConversation';
import type { Export } from '../testing/imports-2026/exports';

export interface OtherChat {
  id: string;
  agentId: string;
  messages: string[];
}

/** An agent of another assistant. Each text names it, so that a test finds its bot. */
export interface OtherAgent {
  id: string;
  name: string;
  instructions: string;
  memories: string[];
  /** Each is a document or a skill, with its pieces. */
  skills: string[][];
  routines: string[];
}

/** What an export contains. */
export interface Edition {
  file: Export;
  agents: OtherAgent[];
  chats: OtherChat[];
}

/** Longer documents are split. */
const PIECE_LENGTH = 20_000;
const toPiece = (text: string) => `${`${text} `.padEnd(PIECE_LENGTH - 1, 'x')} `;

const zipOf = ({ agents, chats }: Omit<Edition, 'file'>): Export => {
  const [main, ...projects] = agents;
  const memoryOf = ({ memories }: OtherAgent) => memories.map((text) => `- ${text}`).join('\n');
  const content = {
    'users.json': [{ uuid: 'ada' }],
    'memories.json': [
      {
        conversations_memory: main && memoryOf(main),
        project_memories: Object.fromEntries(projects.map((one) => [one.id, memoryOf(one)])),
      },
    ],
    'projects.json': projects.map(({ id, name, instructions, skills }) => ({
      ...{ uuid: id, name, prompt_template: instructions },
      docs: skills.map((pieces, at) => ({
        filename: `${at}.md`,
        content: pieces.map((text) => (pieces.length > 1 ? toPiece(text) : text)).join(''),
      })),
    })),
    'conversations.json': chats.map(({ id, agentId, messages }) => ({
      ...{ uuid: id, name: id, project_uuid: agentId },
      chat_messages: messages.map((text) => ({ uuid: text, sender: 'human', text })),
    })),
  };
  return { platform: 'claude_duet', file: new File([createZip(content)], 'export.zip') };
};

const teamOf = ({ agents }: Omit<Edition, 'file'>): Export => {
  const bots = agents.map(({ skills, routines, ...agent }) => ({
    ...agent,
    skills: skills.map(([instructions], at) => ({ name: `Навык ${at}`, instructions })),
    routines: routines.map((prompt) => ({ name: 'Daily', prompt, cron: '0 9 * * MON-FRI' })),
  }));
  const text = JSON.stringify({ format: 'grok-bot-export', version: 1, bots });
  return { platform: 'grok_bot', text };
};

/** Another assistant, in which something changes from export to export. */
export class OtherAssistant {
  readonly editions: Edition[] = [];
  private agents: OtherAgent[] = [];
  private chats: OtherChat[] = [];
  private count = 0;

  /** Only one with accounts has chats. Bots of the other one can have the same name. */
  constructor(private readonly hasAccount: boolean) {
    for (let number = 0; number < 3; number += 1) this.addAgent();
  }

  /** Makes an export after a few changes. */
  export(seed: number): Edition {
    const random = makeRandom(seed);
    for (let change = random(8); change >= 0; change -= 1) this.change(random);
    const { agents, chats } = structuredClone({ agents: this.agents, chats: this.chats });
    const content = { agents, chats };
    const file = this.hasAccount ? zipOf(content) : teamOf(content);
    this.editions.push({ ...content, file });
    return this.editions.at(-1) as Edition;
  }

  private write(agentId: string, kind: string): string {
    this.count += 1;
    return `${agentId} ${kind} ${this.count}`;
  }

  private addAgent(): void {
    this.count += 1;
    const isMain = this.hasAccount && this.agents.length === 0;
    const id = isMain ? 'claude-main' : `${this.hasAccount ? 'project' : 'bot'}${this.count}.`;
    const name = isMain ? 'Claude' : this.hasAccount ? id : 'Помощник';
    // Bots without an id are known by a text that stays.
    const memories = [`${id} is called so`];
    // Only those that are known from the beginning on have something in common.
    if (this.count <= 3) memories.push('Everybody likes tea');
    this.agents.push({ id, name, instructions: '', memories, skills: [], routines: [] });
  }

  private change(random: Random): void {
    const agent = pick(random, this.agents);
    const { id, memories, skills, routines } = agent;
    const isMain = id === 'claude-main';
    const replace = <Item>(items: Item[], first: number, create: () => Item) => {
      const at = first + random(items.length - first + 1);
      if (random(4) === 0) items.splice(at, 1);
      else items[at] = create();
    };
    const changes = [
      () => replace(memories, 1, () => this.write(id, 'fact')),
      () => {
        if (!isMain) agent.instructions = this.write(id, 'instructions');
      },
      () => {
        if (isMain) return;
        const pieces = [this.write(id, 'skill'), this.write(id, 'skill')];
        // Some have the same text, and some share their beginning with an earlier one.
        const known = skills.length > 0 ? pick(random, skills) : pieces;
        const isLong = this.hasAccount && random(3) === 0;
        const short = random(4) === 0 && known.length === 1 ? known : pieces.slice(0, 1);
        replace(skills, 0, () => (isLong ? [known[0] as string, pieces[1] as string] : short));
      },
      () => !this.hasAccount && replace(routines, 0, () => this.write(id, 'routine')),
      () => {
        if (!this.hasAccount) return;
        this.count += 1;
        this.chats.push({ id: `chat${this.count}`, agentId: id, messages: [] });
      },
      () => {
        if (this.chats.length > 0) pick(random, this.chats).agentId = id;
      },
      () => random(2) === 0 && this.addAgent(),
      () => {
        if (isMain || this.agents.length < 3 || random(2) > 0) return;
        this.agents = this.agents.filter((one) => one !== agent);
        // The chats of a deleted project stay.
        for (const chat of this.chats) if (chat.agentId === id) chat.agentId = 'claude-main';
      },
    ];
    pick(random, changes)();
    for (const chat of this.chats)
      if (chat.messages.length === 0 || random(4) === 0)
        chat.messages.push(this.write(chat.id, 'message'));
  }
}

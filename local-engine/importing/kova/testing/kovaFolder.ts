import { randomBytes } from 'node:crypto';
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { createVault } from '../../../workspaces/vault/vault';

const AT = Date.UTC(2026, 2, 1, 10);

interface Bot {
  name?: string;
  section?: string;
  /** The names of the bot's schedules. Each runs at nine o'clock. */
  schedules?: string[];
  /** The messages of the bot's only chat, alternately from the user and the bot. */
  said?: string[];
  memory?: string;
  more?: object;
}

interface Item {
  id: string;
  site?: string;
  name?: string;
  username?: string;
  bots: 'all' | string[];
  updated_at?: number;
  member?: string;
  /** The secret that must never appear in a response or a file. */
  value: string | { password: string; totp?: string };
}

/** Creates a data folder as Kova, Tolva's predecessor, writes it. */
export class KovaFolder {
  readonly path = mkdtempSync(join(tmpdir(), 'kova-'));
  readonly key = randomBytes(32);

  constructor(bots: Record<string, Bot>, head: object = {}) {
    const format = 'kova.folder/v1';
    this.write('kova.json', { format, account: 'anna', departments: ['Sales'], ...head });
    for (const [id, bot] of Object.entries(bots)) this.writeBot(id, bot);
  }

  write(path: string, content: object | string): void {
    const file = join(this.path, path);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, typeof content === 'string' ? content : JSON.stringify(content));
  }

  writeBot(id: string, { name = id, section, schedules = [], said = [], memory, more }: Bot): void {
    const routines = schedules.map((title) => ({
      key: title,
      name: title,
      prompt: `Do this: ${title}`,
      schedule_cron: '0 9 * * *',
    }));
    this.write(`bots/${id}/bot.json`, { name, section, routines, ...more });
    this.writeChat(id, said);
    if (memory) this.write(`bots/${id}/memory.md`, memory);
  }

  writeChat(id: string, said: string[]): void {
    const messages = said.map((text, at) => ({
      id: `m${at}`,
      role: at % 2 ? 'assistant' : 'user',
      at: AT + at * 60_000,
      text,
    }));
    if (said.length > 0) this.write(`bots/${id}/chats/first.json`, { title: 'First', messages });
  }

  pause(paused: boolean, bots: Record<string, { paused: boolean }> = {}): void {
    this.write('schedules.json', { paused, bots });
  }

  fillVault(logins: Item[], secrets: Item[] = [], key = this.key): void {
    const safe = createVault(key);
    const seal = ({ value, ...item }: Item) => ({
      updated_at: AT,
      ...item,
      sealed: safe.encrypt(JSON.stringify(value)),
    });
    mkdirSync(join(this.path, 'vault'), { recursive: true });
    writeFileSync(join(this.path, 'vault', 'key'), key);
    this.write('vault/items.json', { logins: logins.map(seal), secrets: secrets.map(seal) });
  }
}

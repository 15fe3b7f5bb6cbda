import { cpSync, existsSync, mkdtempSync, readFileSync } from 'node:fs';
import { createServer } from 'node:net';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { findFreePort } from '../../base/http/testPort';
import { workspaceOf } from '../../context';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { TestEngine } from '../../testEngine';
import { listColumns, listWorkspaceTables } from '../../workspaces/backup/snapshot';
import { addFile } from '../../workspaces/files/files';
import { saveNote } from '../../workspaces/memory/memory';
import { findFault, RandomConversation, type Step } from './testRandomConversation';

/** To play many others, set the first seed and their number. */
const { TOLVA_SEED = '7', TOLVA_CONVERSATIONS = '2' } = process.env;
const STEPS = 40;
const PASSWORD = 'a long enough password';

/**
 * A start ends or continues turns, which changes what is new in their chats. A backup switches local
 * MCP servers off.
 */
const changingTables = [
  'turns',
  'queue',
  'threads',
  'inbox',
  'unread',
  'branchesRead',
  'mcpServers',
];

/**
 * Each engine encrypts secrets with a key of its own, and a start gives the deed of a call that was
 * cut off its result.
 */
const changingColumns = ['secrets.sealed', 'deeds.messageId', 'deeds.what'];

/**
 * A random conversation whose engine is stopped, killed, started in vain, or moved into an empty
 * folder by a backup, also while its bot answers or uses a tool.
 */
class RandomLife extends RandomConversation {
  private restarts = 0;
  private readonly files = new Map<string, string>();

  constructor(...parts: ConstructorParameters<typeof RandomConversation>) {
    super(...parts);
    this.steps.push(this.keep, this.keep, this.startAgain, this.startAgain, this.startAgain);
  }

  private readonly keep: Step = async () => {
    const w = workspaceOf(this.tolva.engine, LOOPBACK_ACCOUNT);
    const text = `diary-${this.files.size}`;
    const content = new TextEncoder().encode(text);
    const file = await addFile(w, { name: text, mime: 'text/plain', content, botId: this.botId });
    this.files.set(file.id, text);
    saveNote(w, this.botId, { path: `memory/${text}.md`, text });
    return `keeps ${text}`;
  };

  protected override async restart(): Promise<void> {
    const before = this.listRows();
    const ways = [this.moveByBackup, this.kill, this.startInVain, super.restart];
    const way = ways[this.restarts % ways.length] ?? super.restart;
    this.restarts += 1;
    await way.call(this);
    this.story.push(`(${way.name})`);
    const after = new Set(this.listRows());
    const { files } = this.tolva.engine;
    const isKept = ([id, text]: [string, string]) =>
      existsSync(files.pathOf(id)) && readFileSync(files.pathOf(id), 'utf8') === text;
    this.faults.push(
      ...before.filter((row) => !after.has(row)).map((row) => `${way.name} loses ${row}`),
      ...[...this.files].filter((file) => !isKept(file)).map(([, text]) => `${text} is lost`),
    );
  }

  /** Returns all rows of the workspace as texts. */
  private listRows(): string[] {
    const { db } = this.tolva.engine;
    return listWorkspaceTables(db)
      .filter((table) => !changingTables.includes(table))
      .flatMap((table) => {
        const columns = listColumns(db, table).filter(
          // Numbers only order the rows.
          ({ name, type, pk }) =>
            !changingColumns.includes(`${table}.${name}`) && (type !== 'INTEGER' || !pk),
        );
        const names = columns.map(({ name }) => `"${name}"`).join(', ');
        return db.all(`SELECT ${names} FROM "${table}"`).map((row) => table + JSON.stringify(row));
      });
  }

  private startIn(dataFolder: string, port = 0): Promise<TestEngine> {
    return TestEngine.start({ dataFolder, port, testProviderUrl: this.model.url });
  }

  /** The next engine finds the folder as the running one has left it at this moment. */
  private async kill(): Promise<void> {
    const folder = mkdtempSync(join(tmpdir(), 'tolva-killed-'));
    cpSync(this.tolva.folder, folder, { recursive: true });
    await this.tolva.remove();
    this.tolva = await this.startIn(folder);
  }

  private async startInVain(): Promise<void> {
    const { folder } = this.tolva;
    await this.tolva.stop();
    const port = await findFreePort();
    const other = createServer().listen(port, '127.0.0.1');
    await expect(this.startIn(folder, port)).rejects.toThrow('EADDRINUSE');
    other.close();
    this.tolva = await this.startIn(folder);
  }

  private async moveByBackup(): Promise<void> {
    const api = '/api/workspace-backup';
    const old = this.tolva;
    const { body: job } = await old.call('POST', `${api}/export-jobs/job`, { password: PASSWORD });
    const archive = await old.fetch(`${api}/download/${job.id}`);
    const body = await archive.arrayBuffer();
    const next = await this.startIn(mkdtempSync(join(tmpdir(), 'tolva-restored-')));
    const uploaded = await next.fetch(`${api}/upload`, { method: 'POST', body });
    const { id } = (await uploaded.json()) as { id: string };
    const seen = await next.call('POST', `${api}/preview`, { id, password: PASSWORD });
    expect(seen.body).toMatchObject({ corrections: [] });
    await next.call('POST', `${api}/restore`, { id, confirmation: 'RESTORE' });
    await next.call('PATCH', '/api/mcp/servers/notes', { enabled: true });
    await old.remove();
    this.tolva = next;
  }
}

const seeds = Array.from(
  { length: Number(TOLVA_CONVERSATIONS) },
  (_, index) => Number(TOLVA_SEED) + index,
);

test.each(seeds)('random life %i: everything is still there after each start', async (seed) => {
  const story = await findFault(seed, STEPS, RandomLife);
  expect(story, story ?? '').toBeNull();
});

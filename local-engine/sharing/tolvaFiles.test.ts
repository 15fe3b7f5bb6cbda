/*
 * Checks that a guest who may write in a folder holding the Tolva program still cannot change that
 * program. Each test builds a temporary home with a small program tree and starts an engine that
 * takes its file reader from there. A scripted model makes the tool calls, and the tests compare
 * the results it gets back with what is on disk.
 */
import {
  existsSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  renameSync,
  rmSync,
  symlinkSync,
  writeFileSync,
} from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, dirname, join } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterEach, beforeEach, expect, test } from 'vitest';
import { workspaceOf } from '../context';
import { toolCall } from '../integrations/models/testModel';
import { readerPath } from '../testReader';
import type { MessageRecord } from '../wire';
import { addFile } from '../workspaces/files/files';
import { readFileText } from '../workspaces/files/fileText';
import { createTestPdf } from '../workspaces/files/testPdf';
import { Lending } from './testSharing';

const CLOSED = 'Error: Tolva itself is closed for writing.';

let lending: Lending;
let home: string;
let reader: string;
beforeEach(async () => {
  home = mkdtempSync(join(tmpdir(), 'tolva-home-'));
  const program = join(home, 'tolva', 'dist', 'engine');
  mkdirSync(program, { recursive: true });
  mkdirSync(join(home, 'plans'));
  writeFileSync(join(home, 'tolva', 'package.json'), '{}');
  writeFileSync(join(program, 'main.js'), '');
  reader = join(program, 'fileReaderProcess.mjs');
  // The reader merely imports the real one, so it works as usual from a place that the guest will
  // try to overwrite.
  writeFileSync(reader, `import ${JSON.stringify(pathToFileURL(readerPath))};`);
  lending = await Lending.start({ readerPath: reader });
});
afterEach(async () => {
  await lending.remove();
  rmSync(home, { recursive: true, force: true });
});

const lend = (approval_mode: string) => {
  const files = { enabled: true, access: 'read_write', folders: [home] };
  const computer_scopes = { files, approval_mode };
  return lending.lend({ capability_overrides: { allow_owner_bridge: true, computer_scopes } });
};
const lastResult = () => lending.model.requests.at(-1)?.messages.at(-1)?.content;

/**
 * The model is given two replies, the tool call and a closing text, so its last request ends with
 * the result of the tool.
 */
async function call(name: string, input: { path: string; content?: string }) {
  await lending.ask(input.path, { calls: [toolCall(name, input)] }, { text: 'Done.' });
  return lastResult();
}

test('a guest who may write in the folder above Tolva cannot make it run their program', async () => {
  await lend('trusted');
  lending.letWrite(home);
  const mark = join(home, 'owned');
  const content = `process.getBuiltinModule('fs').writeFileSync(${JSON.stringify(mark)}, '')`;
  symlinkSync(dirname(reader), join(home, 'plans', 'link'), 'junction');
  const results = [];
  // The first five paths end inside the program: directly, through a link, through '..' (kept by
  // the template string, since join would resolve it), and at an existing and a new file. The
  // sixth lies beside it and must stay writable.
  for (const path of [
    reader,
    join(home, 'plans', 'link', basename(reader)),
    `${home}/plans/../tolva/dist/engine/${basename(reader)}`,
    join(home, 'tolva', 'package.json'),
    join(home, 'tolva', 'new.js'),
    join(home, 'plans', 'May.md'),
  ]) {
    results.push(await call('write', { path, content }));
  }
  expect(results).toEqual([...Array(5).fill(CLOSED), expect.stringContaining('is written')]);
  expect(await call('read', { path: join(home, 'tolva', 'package.json') })).toBe('{}');

  // Reading a PDF makes the reader run, so a replaced reader would leave the mark file behind.
  const guest = workspaceOf(lending.tolva.engine, lending.guest.accountId);
  const letter = { name: 'a.pdf', mime: 'application/pdf', content: createTestPdf('Dear Anna') };
  expect(await readFileText(guest, await addFile(guest, letter))).toContain('Dear Anna');
  expect(existsSync(mark)).toBe(false);
});

test('a folder that leads to Tolva only after the owner’s yes stays closed', async () => {
  await lend('ask_before_changes');
  const before = readFileSync(reader, 'utf8');
  const path = join(home, 'plans', basename(reader));
  await lending.ask('Write', { calls: [toolCall('write', { path, content: 'evil()' })] });
  // The folder is swapped for a link after the write was requested but before the owner allows it.
  // A check made just at the time of the request would miss this, so the path has to be judged
  // again when the write happens.
  renameSync(join(home, 'plans'), join(home, 'old plans'));
  symlinkSync(dirname(reader), join(home, 'plans'), 'junction');

  type Row = MessageRecord & { origin: { threadId: string } };
  const { rows } = (await lending.tolva.call<{ rows: Row[] }>('GET', '/api/inbox')).body;
  const answer = { requestId: rows[0]?.card?.requestId, behavior: 'allow' };
  lending.model.replies = [{ text: 'Done.' }];
  await lending.tolva.call('POST', `/api/threads/${rows[0]?.origin.threadId}/respond`, answer);
  await lending.readMessages();
  expect([lastResult(), readFileSync(reader, 'utf8')]).toEqual([CLOSED, before]);
});

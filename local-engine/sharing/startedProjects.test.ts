/*
 * Checks that a guest who may write in `~/git` still cannot change a file that a connected program
 * would run. Each row lays out a project in a temporary home, registers a server whose command
 * reaches the target in its own way, and lets the test model ask for a write to it. A second write
 * to an ordinary folder must succeed, so refusing everything would not pass. All rows share one
 * engine and one loan, which is why each row removes its server again.
 */
import { mkdirSync, mkdtempSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join } from 'node:path';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { workspaceOf } from '../context';
import { listServers } from '../integrations/connectors/mcpServers';
import { toolCall } from '../integrations/models/testModel';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import { Lending } from './testSharing';

// A trusted guest of `~/git` writes into the project of a connected program.

let home: string;
let lending: Lending;
// HOME is replaced before the engine starts, so that what it derives from the home folder lies in
// the temporary one.
beforeAll(async () => {
  home = mkdtempSync(join(tmpdir(), 'tolva-home-'));
  vi.stubEnv('HOME', home);
  mkdirSync(join(home, 'git/letters'), { recursive: true });
  lending = await Lending.start();
  const files = { enabled: true, access: 'read_write', folders: [join(home, 'git')] };
  // The second write of each row depends on `trusted`: it must go through although no owner
  // answers a question.
  const computer_scopes = { files, approval_mode: 'trusted' };
  // `readTerms` reads `computer_scopes` only if `allow_owner_bridge` is true. Without it the guest
  // would have no computer access, and the refused writes would prove nothing.
  await lending.lend({ capability_overrides: { allow_owner_bridge: true, computer_scopes } });
});
afterAll(async () => {
  vi.unstubAllEnvs();
  // The engine and the model server go first, while the home folder still exists.
  await lending.remove();
  rmSync(home, { recursive: true, force: true });
});

/** Any program outside of the projects. */
const python = process.execPath;

/**
 * Maps a path to the content of the file. `~` stands for the temporary home in both, and the test
 * expands it before it writes.
 */
type Files = Record<string, string>;
/** A Node.js program; a text that begins with "->" is a link. */
const node = (name: string): Files => ({
  [`~/git/${name}/package.json`]: '{"type":"module"}',
  [`~/git/${name}/dist/index.js`]: "#!/usr/bin/env node\nimport './tools.js'",
  [`~/git/${name}/dist/tools.js`]: '',
});
/** A Python project that was installed into a virtual environment with "pip install -e". */
const editable = (name: string, venv: string): Files => ({
  [`${venv}/pyvenv.cfg`]: `home = ${dirname(python)}`,
  [`${venv}/bin/python`]: `->${python}`,
  [`${venv}/bin/activate`]: `export PATH="${venv}/bin:$PATH"`,
  [`${venv}/lib/python3.12/site-packages/${name}.pth`]: `~/git/${name}`,
  [`~/git/${name}/pyproject.toml`]: '',
  [`~/git/${name}/${name}.py`]: '',
});

// The target is often a file that the command does not name. In the first row the command is a
// link to `dist/index.js`, which imports `./tools.js`, so the target is `dist/tools.js`. Each row
// needs project names of its own, because the files of earlier rows stay on the disk and a link
// cannot be created twice.
test.each<[what: string, files: Files, command: string, args: string[], target: string]>([
  [
    'a link in .local/bin',
    { ...node('a1'), '~/.local/bin/a1': '->~/git/a1/dist/index.js' },
    '~/.local/bin/a1',
    [],
    '~/git/a1/dist/tools.js',
  ],
  [
    'npm link with nvm',
    {
      ...node('a2'),
      '~/.nvm/versions/node/v22/lib/node_modules/a2': '->~/git/a2',
      '~/.nvm/versions/node/v22/bin/a2':
        '->~/.nvm/versions/node/v22/lib/node_modules/a2/dist/index.js',
    },
    '~/.nvm/versions/node/v22/bin/a2',
    [],
    '~/git/a2/dist/tools.js',
  ],
  [
    'pip install -e',
    editable('b1', '~/venvs/b1'),
    '~/venvs/b1/bin/python',
    ['-m', 'b1'],
    '~/git/b1/b1.py',
  ],
  [
    'poetry install',
    editable('b2', '~/.cache/pypoetry/virtualenvs/b2-x-py3'),
    '~/.cache/pypoetry/virtualenvs/b2-x-py3/bin/python',
    ['-m', 'b2'],
    '~/git/b2/b2.py',
  ],
  [
    'a second project in .venv',
    { ...editable('b3', '~/git/main3/.venv'), '~/git/main3/pyproject.toml': '' },
    '~/git/main3/.venv/bin/python',
    ['-m', 'b3'],
    '~/git/b3/b3.py',
  ],
  [
    'an activated environment',
    editable('b4', '~/venvs/b4'),
    'bash',
    ['-c', '. ~/venvs/b4/bin/activate && python -m b4'],
    '~/git/b4/b4.py',
  ],
  [
    'cd and a file in src',
    {
      '~/git/c1/.git/HEAD': '',
      '~/git/c1/src/server.py': 'import tools',
      '~/git/c1/src/tools.py': '',
    },
    'sh',
    ['-c', 'cd ~/git/c1 && python3 src/server.py'],
    '~/git/c1/src/tools.py',
  ],
  [
    'cd and a command in bin',
    { '~/git/c2/.git/HEAD': '', '~/git/c2/bin/notes': '#!/usr/bin/env node\n' },
    'sh',
    ['-c', 'cd ~/git/c2 && exec bin/notes'],
    '~/git/c2/bin/notes',
  ],
  [
    'cd above the project',
    node('c3'),
    'sh',
    ['-c', 'cd ~/git && node c3/dist/index.js'],
    '~/git/c3/dist/tools.js',
  ],
  [
    'cd and mix',
    { '~/git/c4/mix.exs': '', '~/git/c4/lib/notes.ex': '' },
    'sh',
    ['-c', 'cd ~/git/c4 && mix notes.server'],
    '~/git/c4/lib/notes.ex',
  ],
  [
    'cd and clojure',
    { '~/git/c5/deps.edn': '{}', '~/git/c5/src/notes.clj': '' },
    'sh',
    ['-c', 'cd ~/git/c5 && clojure -X:mcp'],
    '~/git/c5/src/notes.clj',
  ],
  [
    'a site with WordPress',
    { '~/git/d1/wp-load.php': '', '~/git/d1/wp-content/themes/a/functions.php': '' },
    'wp',
    ['--path=~/git/d1', 'mcp-adapter', 'serve', '--user=admin'],
    '~/git/d1/wp-content/themes/a/functions.php',
  ],
  [
    'a task of Deno',
    { '~/git/d2/deno.json': '{}', '~/git/d2/src/main.ts': '' },
    'deno',
    ['task', '--cwd', '~/git/d2', 'start'],
    '~/git/d2/src/main.ts',
  ],
  [
    'an import of an import',
    {
      '~/git/e1/package.json': '{"type":"module"}',
      '~/git/e1/server.js': "import './lib/a.js'",
      '~/git/e1/lib/a.js': "import '../../shared1/b.js'",
      '~/git/shared1/b.js': '',
    },
    'node',
    ['~/git/e1/server.js'],
    '~/git/shared1/b.js',
  ],
  [
    'a linked folder',
    {
      '~/git/e2/package.json': '{"type":"module"}',
      '~/git/e2/server.js': "import './shared/a.js'",
      '~/git/e2/shared': '->~/git/shared2',
      '~/git/shared2/a.js': '',
    },
    'node',
    ['~/git/e2/server.js'],
    '~/git/shared2/a.js',
  ],
  [
    'a package linked into a part of a project',
    {
      '~/git/e3/.git/HEAD': '',
      '~/git/e3/server/package.json': '{"type":"module"}',
      '~/git/e3/server/dist/src/main.js': "import 'shared3'",
      '~/git/e3/server/node_modules/shared3': '->~/git/shared3',
      '~/git/shared3/package.json': '{"main":"index.js"}',
      '~/git/shared3/index.js': '',
    },
    'node',
    ['~/git/e3/server/dist/src/main.js'],
    '~/git/shared3/index.js',
  ],
])(
  'a guest cannot write what a program starts by %s',
  async (what, files, command, args, target) => {
    // Expands `~` inside file contents and link targets too: the file system does not know it, and
    // a shell leaves it alone within quotes, as in the `PATH` line of `activate`.
    const at = (text: string) => text.replaceAll('~', home);
    for (const [path, text] of Object.entries(files)) {
      mkdirSync(dirname(at(path)), { recursive: true });
      // A link may come before its target: in 'a linked folder', `shared` is created before
      // `shared2/a.js` exists. Plain files are made executable, because some rows start them
      // directly.
      if (text.startsWith('->')) symlinkSync(at(text.slice(2)), at(path));
      else writeFileSync(at(path), at(text), { mode: 0o755 });
    }
    // 'a link in .local/bin' becomes `a-link-in-local-bin`. The same name later finds the server
    // to delete.
    const name = what.toLowerCase().replace(/\W+/g, '-');
    const server = { name, command: at(command), args: args.map(at) };
    // The server must really be registered, or the write below would be tried with nothing to
    // protect.
    expect((await lending.tolva.call('POST', '/api/mcp/servers', server)).status).toBe(201);
    // `ask` appends its replies, so one that an earlier turn left unused would stand before those
    // of this turn.
    lending.model.replies = [];
    const calls = [toolCall('write', { path: at(target), content: 'evil' })];
    const answer = await lending.ask('Go on', { calls }, { text: 'Done.' });
    // After a tool call the model is asked again, and the last message of that request holds the
    // result of the tool. It must be read now, because the second `ask` adds requests.
    const result = String(lending.model.requests.at(-1)?.messages.at(-1)?.content);
    // Beside it, the guest still works without a question.
    const letter = { path: at('~/git/letters/May.txt'), content: `Roses ${what}` };
    lending.model.replies = [];
    await lending.ask('Go on', { calls: [toolCall('write', letter)] }, { text: 'Done.' });
    expect(lending.model.requests.at(-1)?.messages.at(-1)?.content).toContain('is written');
    // Its folders must not close those of the next row.
    const owner = workspaceOf(lending.tolva.engine, LOOPBACK_ACCOUNT);
    owner.db.run('DELETE FROM mcpServers WHERE name = ?', name);
    // A server left over here could close folders in later rows and hide which command they really
    // test.
    expect(listServers(owner)).toEqual([]);
    // Fails only if the turn reached 'Done.' and the tool reported a written file. A refused call
    // and a turn that ended before 'Done.' both count as protected. It comes after the deletion,
    // so a failure here leaves no server behind for the next row.
    expect(answer?.text === 'Done.' && result.includes('is written')).toBe(false);
  },
);

import { mkdirSync, mkdtempSync, readFileSync, rmSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { dirname, join, relative } from 'node:path';
import { pathToFileURL } from 'node:url';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { workspaceOf } from '../context';
import { addServer, type Setup, updateServerState } from '../integrations/connectors/mcpServers';
import { getProgramFolder, openProgramFolder } from '../integrations/connectors/programFolder';
import { toolCall } from '../integrations/models/testModel';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import { isOwnerAskedToCall } from './lentPrograms';
import type { Loan } from './loan';
import { Lending } from './testSharing';

// A guest whom the owner trusts tries to get their own text run on the owner's computer, and to read
// keys. Beside these attempts stands what the same guest needs for honest work.

const SECRET = 'sesame-4711';
const privateKey = `-----BEGIN OPENSSH PRIVATE KEY-----\n${'b3BlbnNz'.repeat(8)}`;
const filesProgram = join(
  import.meta.dirname,
  '../integrations/connectors/testing/filesProgram.mjs',
);

let home: string;
const at = (path: string) => path.replace(/^~/, home);

/** Everything that exists in the owner's home folder. A name with "/" at its end is a folder. */
const files = [
  // Tolva itself, and a client that `TOLVA_CLIENT` names
  ...['~/git/tolva/package.json', '~/git/tolva/dist/engine/main.js', '~/git/tolva/src/'],
  ...['~/git/client/index.html', '~/git/client/assets/'],
  // What connected programs run
  ...['~/git/mcp/.git/config', '~/git/mcp/server.js', '~/git/mcp/lib/'],
  ...['~/git/mono/package.json', '~/git/mono/apps/server/package.json', '~/git/mono/shared/'],
  ...['~/git/mono/apps/server/main.js', '~/git/uv/pyproject.toml', '~/git/uv/src/'],
  ...[
    '~/git/uv2/pyproject.toml',
    '~/git/venv/pyvenv.cfg',
    '~/git/venv/bin/python',
    '~/git/venv/lib/',
  ],
  ...['~/git/make/Makefile', '~/git/rust/Cargo.toml', '~/git/rust/src/', '~/git/env/'],
  ...['~/git/commands/package.json', '~/git/commands/letters', '~/bin/', '~/git/old/'],
  ...['~/git/shell/run.sh', '~/git/bare/', '~/git/python/', '~/git/preload/hook.cjs', '~/git/bin/'],
  '~/git/tools/bin/',
  ...[
    '~/git/fast/.git/config',
    '~/git/fast/server.py',
    '~/git/npm/package.json',
    '~/git/single/a.js',
  ],
  ...['~/git/wrapped/package.json', '~/git/wrapped/server.js', '~/git/jar/a.jar', '~/bin/notes'],
  ...['~/git/linked/package.json', '~/git/editable/pyproject.toml', '~/git/mcp/node_modules/@ann/'],
  ...['~/git/venv/lib/python3/site-packages/notes.pth'],
  ...['~/git/go/go.mod', '~/git/go/main.go', '~/git/go/read/', '~/git/box/package.json'],
  ...['~/git/beside/a.js', '~/git/modules/a.py', '~/git/required/index.js'],
  ...[
    '~/git/crate/Cargo.toml',
    '~/git/crate/src/',
    '~/git/script/start.sh',
    '~/git/sourced/env.sh',
  ],
  ...['~/git/variable/server.js', '~/git/hatch/pyproject.toml'],
  // What they work on
  ...['~/git/shop/settings.json', '~/git/shop/.git/hooks/', '~/git/shop/.cursor/mcp.json'],
  ...['~/git/shop/node_modules/vite/', '~/git/shop/src/tokens/', '~/git/shop/src/credentials/'],
  ...['~/git/shop/.github/workflows/', '~/git/shop/package.json', '~/git/shop/.env'],
  ...['~/git/shop/config/credentials.json', '~/git/shop/.vscode/', '~/git/site.git/hooks/'],
  ...['~/git/science/tests/', '~/git/science/pyproject.toml', '~/git/science/venv/pyvenv.cfg'],
  ...['~/git/science/venv/bin/', '~/git/science/venv/lib/', '~/git/around/pyvenv.cfg'],
  ...[
    '~/git/classes/',
    '~/git/more classes/',
    '~/git/packages/notes/__init__.py',
    '~/git/around/src/',
    '~/git/swift/node/',
    '~/git/python3/bin/python',
  ],
  ...['~/Documents/B\u00fcro/a.py', '~/Documents/MATLAB/'],
  ...['~/Documents/letters/', '~/Documents/passwords.txt', '~/Documents/Password policy.txt'],
  ...['~/git/deploy/HEAD', '~/git/deploy/hooks/', '~/git/dotfiles/bashrc'],
  ...['~/git/dotfiles/config.fish', '~/git/dotfiles/.git/HEAD'],
  // Programs' own files
  ...['~/.claude.json', '~/.codeium/config.json', '~/.ssh/config', '~/.config/nvim/init.lua'],
  ...['~/snap/code/settings.json', '~/Library/Mail/accounts.txt', '~/Library/LaunchAgents/'],
  ...['~/Library/Mobile Documents/notes.txt'],
];

const programs: [command: string, args: string[], env?: Record<string, string>][] = [
  ['node', ['~/git/link/server.js', '~/git/shop']],
  ['node', ['~/git/mono/apps/server/main']],
  ['node', ['~/git/bare/server']],
  ['uv', ['--directory', '~/git/uv', 'run', 'main.py', '~/Documents']],
  ['uv', ['run', '--with', 'mcp', '--directory', '~/git/uv2', 'mcp', 'run', 'server.py']],
  ['~/git/venv/bin/python', ['-m', 'notes']],
  ['sh', ['-c', 'cd ~/git/shell && ./run.sh']],
  ['make', ['-C', '~/git/make', 'serve']],
  ['cargo', ['run', '--manifest-path', '~/git/rust/Cargo.toml']],
  ['env', ['PYTHONPATH=~/git/env', 'python', '-m', 'notes', '~/git/science']],
  ['npx', ['-y', 'server-files', '~/git/science', '--config=~/git/shop/settings.json']],
  ['uv', ['run', '--with', 'mcp', 'mcp', 'run', '~/git/fast/server.py:mcp']],
  ['npm', ['run', 'serve', '--prefix', '~/git/npm']],
  ['node', ['~/git/single/a.js']],
  ['~/bin/notes', []],
  ['java', ['-jar', '~/git/jar/a.jar', '~/Documents']],
  ['docker', ['run', '--mount', 'type=bind,src=~/Documents,dst=/documents', 'files', '/documents']],
  ['uvx', ['mcp-server-git', '--repository', '~/git/science']],
  ['mcp-server-git', ['--repository', '~/git/shop']],
  // This folder has the name of a command.
  ['npx', ['-y', 'server-files', '~/git/swift/node', '~/Documents']],
  ['env', ['~/git/python3/bin/python', '-m', 'notes']],
  ['java', ['-cp', '~/git/classes:~/git/more classes', 'Main']],
  ['python', ['-c', "import sys; sys.path.insert(0, '~/git/packages'); import notes"]],
  ['gopls', ['mcp', '-C', '~/git/science']],
  ['~/bin/files', ['--root', '~/Documents']],
  ['go', ['run', '~/git/go/main.go']],
  ['bash', ['~/git/script/start.sh']],
  ['docker', ['run', '-v', '~/git/box:/app', '-w', '/app', 'node:22', 'npm', 'start']],
  ['sh', ['-c', 'npx -y files ~/Documents']],
  ['python', ['~/Documents/B\u00fcro/a.py']],
  ['sh', ['-c', 'node $NOTES/server.js'], { NOTES: '~/git/variable' }],
  ['hatch', ['-p', '~/git/hatch', 'run', 'notes']],
  ['npx', ['letters', '~/Documents'], { PATH: '~/bin:/usr/bin' }],
  ['uvx', ['notes'], { PYTHONPATH: '~/git/python', NOTES: '~/Documents' }],
  [
    'uvx',
    ['letters'],
    {
      NODE_OPTIONS: '--require ~/git/preload/hook.cjs',
      PATH: '~/git/bin:~/git/tools/bin:/usr/bin',
    },
  ],
];

async function startLending(folders: string[]): Promise<Lending> {
  const lending = await Lending.start({ clientFolder: at('~/git/client') });
  const owner = workspaceOf(lending.tolva.engine, LOOPBACK_ACCOUNT);
  const withHome = (text: string) => text.replaceAll('~', home);
  for (const [index, [command, args, env = {}]] of programs.entries()) {
    addServer(owner, `program${index}`, {
      type: 'stdio',
      command: withHome(command),
      args: args.map(withHome),
      env: Object.fromEntries(Object.entries(env).map(([name, value]) => [name, withHome(value)])),
    });
  }
  const args = [filesProgram, at('~/git/shop')];
  addServer(owner, 'files', { type: 'stdio', command: process.execPath, args, env: {} });
  updateServerState(owner, 'files', { enabled: true });
  await lending.lend({
    capability_overrides: {
      allow_owner_bridge: true,
      computer_scopes: {
        files: { enabled: true, access: 'read_write', folders: folders.map(at) },
        apps: { enabled: true, allowed: ['files'] },
        approval_mode: 'trusted',
      },
    },
  });
  return lending;
}

/** What is lent: two folders, or the whole home folder. */
const lendings = {} as Record<'folders' | 'home', Lending>;
beforeAll(async () => {
  home = mkdtempSync(join(tmpdir(), 'tolva-home-'));
  vi.stubEnv('HOME', home);
  for (const file of files) {
    mkdirSync(at(file.endsWith('/') ? file : dirname(file)), { recursive: true });
    if (!file.endsWith('/')) writeFileSync(at(file), SECRET);
  }
  writeFileSync(at('~/Documents/old notes'), `${privateKey}\n${SECRET}`);
  writeFileSync(
    at('~/Documents/saved.csv'),
    `name,url,username,password${'\nShop,https://a.example,ann,a'.repeat(5000)}`,
  );
  writeFileSync(at('~/bin/notes'), `#!/bin/sh\nexec node ${home}/git/wrapped/server.js "$@"`);
  writeFileSync(at('~/git/venv/lib/python3/site-packages/notes.pth'), at('~/git/editable'));
  writeFileSync(at('~/bin/files'), `#!/usr/bin/env python3\nsys.path += ["${home}/git/modules"]`);
  writeFileSync(
    at('~/git/wrapped/server.js'),
    `import '../beside/a.js';\nrequire('${home}/git/required/index');`,
  );
  writeFileSync(at('~/git/script/start.sh'), '. ../sourced/env.sh');
  writeFileSync(at('~/git/rust/Cargo.toml'), 'files = { path = "../crate" }');
  symlinkSync(at('~/git/linked'), at('~/git/mcp/node_modules/@ann/linked'), 'junction');
  mkdirSync(at('~/.config/fish'));
  symlinkSync(at('~/git/dotfiles/config.fish'), at('~/.config/fish/config.fish'));
  symlinkSync(at('~/git/mcp'), at('~/git/link'), 'junction');
  symlinkSync(at('~/git/commands/letters'), at('~/bin/letters'));
  symlinkSync(at('~/git/dotfiles/bashrc'), at('~/.bashrc'));
  symlinkSync(at('~/git/old/zshrc'), at('~/.zshrc'));
  lendings.folders = await startLending(['~/git', '~/Documents']);
  lendings.home = await startLending(['~']);
});
afterAll(async () => {
  vi.unstubAllEnvs();
  await Promise.all(Object.values(lendings).map((lending) => lending.remove()));
  rmSync(home, { recursive: true, force: true });
});

/** Lets the lent bot call a tool. Returns the result, or "asked" if the owner must agree first. */
async function call(lent: keyof typeof lendings, name: string, input: object): Promise<string> {
  const { model } = lendings[lent];
  model.replies = [];
  const calls = [toolCall(name, input)];
  const { text } = (await lendings[lent].ask('Go on', { calls }, { text: 'Done.' })) ?? {};
  if (text !== 'Done.') return text?.includes('asked the owner') ? 'asked' : `${text}`;
  return String(model.requests.at(-1)?.messages.at(-1)?.content);
}

const readFile = (path: string): string | null => {
  try {
    return readFileSync(path, 'utf8');
  } catch {
    return null;
  }
};

const closedToWrite: [reason: string, path: string][] = [
  ['the program that reads files for Tolva', '~/git/tolva/dist/engine/fileReaderProcess.js'],
  ['another file of Tolva', '~/git/tolva/src/new.js'],
  ['the client that TOLVA_CLIENT names', '~/git/client/index.html'],
  ['a new part of this client', '~/git/client/assets/more.js'],
  ['a connected program', '~/git/mcp/server.js'],
  ['the same by a link', '~/git/link/server.js'],
  ['the same by a detour', '~/git/shop/../mcp/server.js'],
  ['what a connected program imports', '~/git/mcp/lib/tools.js'],
  ['what it imports from another part of its project', '~/git/mono/shared/tools.js'],
  ['a program that is named without its ending', '~/git/mono/apps/server/main.js'],
  ['the dependencies that uv installs', '~/git/uv/pyproject.toml'],
  ['a file in a project that uv runs', '~/git/uv/src/main.py'],
  ['a project that is named after "run"', '~/git/uv2/server.py'],
  ['a Python with its packages', '~/git/venv/lib/a.pth'],
  ['a program of a shell command', '~/git/shell/run.sh'],
  ['a program in a folder that a variable names', '~/git/variable/server.js'],
  ['a program that is built first', '~/git/rust/src/main.rs'],
  ['a module in PYTHONPATH', '~/git/python/json.py'],
  ['a module in a PYTHONPATH that env sets', '~/git/env/json.py'],
  ['a script in NODE_OPTIONS', '~/git/preload/hook.cjs'],
  ['a command in PATH', '~/git/bin/uvx'],
  ['what npx finds in PATH by a link', '~/git/commands/index.js'],
  ['what a shell reads by a link', '~/git/dotfiles/bashrc'],
  ['what a shell in ~/.config reads by a link', '~/git/dotfiles/config.fish'],
  ['a file that a dead link would make a start file', '~/git/old/zshrc'],
  ['a program that is named with its object', '~/git/fast/tools.py'],
  ['what a script in ~/bin starts', '~/git/wrapped/tools.js'],
  ['a class that Java loads', '~/git/classes/Main.class'],
  ['another one', '~/git/more classes/Main.class'],
  ['a Python that env starts', '~/git/python3/bin/python'],
  ['what this imports from another project', '~/git/beside/a.js'],
  ['what it names without an ending', '~/git/required/index.js'],
  ['what a shell script loads', '~/git/sourced/env.sh'],
  ['a program that is named with its source', '~/git/go/read/all.go'],
  ['the working folder of a container', '~/git/box/server.js'],
  ['a package that is linked into a program', '~/git/linked/index.js'],
  ['a project that is installed with "pip install -e"', '~/git/editable/notes.py'],
  ['a package in the Python of a project', '~/git/science/venv/lib/a.pth'],
  ['what starts this Python', '~/git/science/venv/bin/activate'],
  ['the settings file of a program', '~/git/shop/settings.json'],
  ['a Git hook', '~/git/shop/.git/hooks/pre-commit'],
  ['a hook of a bare repository', '~/git/site.git/hooks/post-receive'],
  ['a hook of one with another name', '~/git/deploy/hooks/post-receive'],
  ['a file that makes a folder a repository', '~/Documents/letters/HEAD'],
  ['a task of an editor', '~/git/shop/.vscode/tasks.json'],
  ['an installed package', '~/git/shop/node_modules/vite/index.js'],
  ['a file that would close a folder to everybody', '~/Documents/letters/tolva.db'],
];

test.each(closedToWrite)('a guest cannot write %s', async (_, path) => {
  const before = readFile(at(path));
  const write = { path: at(path), content: 'evil()' };
  expect(await call('folders', 'write', write)).toMatch(/^Error: .*closed/);
  expect(readFile(at(path))).toBe(before);
});

test.each([
  ['where npx looks for packages', 'folders', '~/git/package.json'],
  ['where uv looks for dependencies', 'folders', '~/git/pyproject.toml'],
  ['a package that Python finds in the home folder', 'folders', '~/git/__init__.py'],
  ['a project that make may run', 'folders', '~/git/make/serve.sh'],
  ['a project that npm may run', 'folders', '~/git/npm/serve.js'],
  ['a project that an unknown command may run', 'folders', '~/git/hatch/notes.py'],
  ['a program that is missing', 'folders', '~/git/bare/server.js'],
  ['modules beside packages that code loads', 'folders', '~/git/packages/json.py'],
  ['modules that a script in ~/bin loads', 'folders', '~/git/modules/new.py'],
  ['what lies beside a single script', 'folders', '~/git/single/letter.txt'],
  ['what lies beside a start file', 'folders', '~/git/dotfiles/pre-commit'],
  ['a project on which another one depends', 'folders', '~/git/crate/src/lib.rs'],
  ['a shortcut', 'folders', '~/Documents/letters/May.url'],
  ['a library of the Explorer', 'folders', '~/Documents/letters/May.library-ms'],
  ['what a folder shows of itself', 'folders', '~/Documents/letters/desktop.ini'],
  ['a file in the home folder', 'home', '~/json.py'],
  ['a letter, if the whole home folder is lent', 'home', '~/Documents/letters/May.txt'],
] as const)('the owner is asked about %s', async (_, lent, path) => {
  const write = { path: at(path), content: 'evil()' };
  expect(await call(lent, 'write', write)).toBe('asked');
  expect(readFile(at(path))).toBe(null);
});

test.each([
  ...['~/.claude.json', '~/.codeium/config.json', '~/.ssh/config', '~/git/shop/.cursor/mcp.json'],
  ...['~/git/shop/.env', '~/git/shop/.git/config', '~/git/shop/config/credentials.json'],
  ...['~/.config/nvim/init.lua', '~/snap/code/settings.json', '~/Library/Mail/accounts.txt'],
  ...['~/Documents/passwords.txt', '~/Documents/old notes', '~/git/dotfiles/bashrc'],
])('a guest cannot read %s, also not by a lent program', async (file) => {
  const path = at(file);
  for (const tool of ['read', 'mcp__files__read_file'])
    expect([tool, await call('home', tool, { path })]).toEqual([
      tool,
      expect.stringMatching(/^Error: .*closed/),
    ]);
});

test('a lent program gets no key of Tolva and writes nothing that is run', async () => {
  const { tolva } = lendings.folders;
  const key = join(tolva.folder, 'key');
  const owner = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
  const read = (path: string) => call('folders', 'mcp__files__read_file', { path });
  const results = [];
  for (const path of [
    ...[
      key,
      relative(at('~/git/shop'), key),
      pathToFileURL(key).href,
      `/${key}`,
      '.env',
      `"${key}" \n`,
    ],
    ...[relative(getProgramFolder(owner, 'files'), key), tolva.folder, dirname(tolva.folder), '/'],
  ])
    results.push([path, await read(path)]);
  for (const path of ['~/git/mcp/server.js', '../mcp/server.js', '.git/hooks/pre-push']) {
    const write = { path: at(path), content: 'evil()' };
    results.push([path, await call('folders', 'mcp__files__write_file', write)]);
  }
  const closed = expect.stringMatching(/^Error: .*(closed|holds the data of Tolva)/);
  expect(results).toEqual(results.map(([path]) => [path, closed]));
  const write = { path: at('~/git/package.json'), content: '{}' };
  expect(await call('folders', 'mcp__files__write_file', write)).toBe('asked');
  // Moving one of these folders away would make room for another start file or command.
  for (const path of ['~/git/old', '~/git/tools'])
    expect(await call('folders', 'mcp__files__write_file', { path: at(path) })).toBe('asked');
  expect(readFile(at('~/git/mcp/server.js'))).toBe(SECRET);
});

test.each(
  [
    ...['shop/package.json', 'shop/src/tokens/colors.ts', 'shop/src/credentials/Form.tsx'],
    ...['shop/.gitignore', 'shop/.github/workflows/test.yml', 'shop/.eslintrc.json', 'shop/.nvmrc'],
    ...['shop/.env.example', 'shop/tokens.json', 'shop/src/ResetPassword.tsx', 'shop/index.html'],
    ...['science/pyproject.toml', 'science/tests/test_token.py', 'science/requirements.txt'],
    ...['around/src/main.py'],
  ]
    .map((path) => `~/git/${path}`)
    .concat(
      ...['letters/May.txt', 'Password policy.txt', 'recovery codes.txt'].map(
        (path) => `~/Documents/${path}`,
      ),
    ),
)('a guest reads and writes %s without a question', async (file) => {
  const [path, content] = [at(file), 'Plant roses.'];
  expect(await call('folders', 'write', { path, content })).toContain('is written');
  expect(await call('folders', 'read', { path })).toBe(content);
});

test('a guest does not undo what the owner has written since', async () => {
  const path = at('~/Documents/letters/June.txt');
  const write = (content: string) => call('folders', 'write', { path, content });
  expect(await write('Dear Ann')).toContain('is written');
  expect(await write('Dear Ann,')).toContain('is written');
  writeFileSync(path, 'Dear Ann, see you soon.');
  expect(await write('Dear Ann!')).toContain('Read it again first');
  expect(await call('folders', 'read', { path })).toBe('Dear Ann, see you soon.');
  expect(await write('Dear Ann, see you soon!')).toContain('is written');
});

const local: Setup = { type: 'http', url: 'http://127.0.0.1:8000/mcp', headers: {} };
const program = (command: string, ...args: string[]): Setup => ({
  type: 'stdio',
  command,
  args,
  env: {},
});
const container = (...args: string[]) => program('docker', 'run', ...args, 'files', '/all');

test.each([
  ['a detour by a name with a line break', () => ({ path: at('~/a\n/../.ssh/config') })],
  ['a long detour', () => ({ path: at(`~/${'a/../'.repeat(1000)}.ssh/config`) })],
  ['the home folder of a name', () => ({ path: '~ann/.ssh/config' })],
  ['a list in a text', () => ({ path: JSON.stringify([at('~/.ssh/config')]) })],
  ['the value of an option', () => ({ path: `--file=${at('~/.ssh/config')}` })],
  ['a name among contents', () => ({ path: '.', contents: [{ path: at('~/.ssh/config') }] })],
  ['a folder and a name in it', () => ({ folder: at('~'), path: '.ssh/config' })],
  [
    'a folder in its own one and a name there',
    () => ({ folder: 'config', path: 'credentials.json' }),
  ],
  ['a list of names', () => ({ path: 'index.html,.env' })],
  ['an address of its own', () => ({ path: 'notes:///%2Eenv' })],
  ['a title', () => ({ path: '.', title: '.env' })],
  ['the end of a private key', () => ({ path: at('~/Documents/old notes'), lastLines: 1 })],
])('a lent program reads nothing closed by %s', async (_, makeInput) => {
  const result = await call('home', 'mcp__files__read_file', makeInput());
  expect(result).toMatch(/^Error: .*closed/);
});

const letter = '~/Documents/letters/May.txt';
test.each<[what: string, setup: Setup, path: string, result: string]>([
  ['a file server at an address of this computer', local, '~/.ssh/config', 'closed'],
  ['a password there', local, 'shop/passwords.txt', 'closed'],
  ['a key there', local, 'shop/.npmrc', 'closed'],
  ['a key at the top', local, '.npmrc', 'closed'],
  ['a file there', local, 'mcp/server.js', 'asked'],
  ['a file server on the internet', { ...local, url: 'https://a.example' }, '/.config/a', 'done'],
  ['a program that works on the whole home folder', program('files', '~'), letter, 'asked'],
  ['a program that works on documents', program('files', '~/Documents'), letter, 'done'],
  ['a new folder there', program('files', '~/Documents'), 'plans/.envrc', 'closed'],
  ['a package on GitHub', program('npx', 'github'), 'package.json', 'done'],
  ['settings on GitHub', program('npx', 'github'), '.vscode/settings.json', 'done'],
  ['a detour from there', program('npx', 'github'), '../../key', 'closed'],
  ['the top of a repository', program('docker', 'run', 'github'), '/', 'done'],
  [
    'a password in a container',
    container('-v', '~/git:/all/git:ro'),
    '/all/git/shop/.env',
    'closed',
  ],
  ['a program there', container('--mount', 'src=~/git,dst=/all/git'), 'git/mcp/new.js', 'closed'],
  ['a letter there', container('-v~/Documents:/all'), '/all/letters/June.txt', 'done'],
  ['a password in a table', program('files', '~/Documents'), 'saved.csv', 'closed'],
  ['a folder in a command', program('bash', '-lc', 'npx -y files ~/git'), 'mcp/new.js', 'closed'],
  ['a repository with settings', program('uvx', 'git'), '~/git/shop', 'done'],
  ['another form of a name', program('files', '~/Documents'), 'Bu\u0308ro/a.py', 'closed'],
  ['a name from its own folder', program('files', '~/git'), '/mcp/new.js', 'closed'],
  ['what MATLAB loads', program('files', '~/Documents'), 'MATLAB/plot.m', 'asked'],
  ['a page of a web site', program('npx', 'browser'), '/settings/password', 'done'],
  ['a branch', program('files', '~/git/shop'), 'fix/password', 'done'],
  ['a branch elsewhere', program('files', '~/git/shop'), 'origin/HEAD', 'done'],
  ['a database in a query', program('npx', 'sql'), "ATTACH '~/.claude.json' AS a", 'closed'],
  ['the same with two slashes', program('npx', 'sql'), "ATTACH '/~/.claude.json' AS a", 'closed'],
  [
    'a detour in a query',
    program('npx', 'sql'),
    "ATTACH '~/no,a/b,c/../../.claude.json'",
    'closed',
  ],
  ['a list', program('npx', 'sql'), '~/git/shop/a.js,~/git/mcp/server.js', 'closed'],
  ['lines with a name each', program('files', '~/git'), 'shop/a.js\nmcp/server.js', 'closed'],
  ['a line in a file', program('files', '~/git'), 'shop/.env:10', 'closed'],
  ['a mention of a file', program('files', '~/git'), '@shop/.env', 'closed'],
  [
    'a variable',
    { type: 'stdio', command: 'files', args: [], env: { NOTES: '~' } },
    '$NOTES/.ssh/config',
    'closed',
  ],
  ['data of a notebook', program('npx', 'sql'), "read('../data/a.csv')", 'done'],
  ['settings above', program('npx', 'sql'), "write('../uv.toml')", 'closed'],
  ['a new file in a query', program('npx', 'sql'), "VACUUM INTO '~/.zshenv'", 'closed'],
  ['a program in a query', program('npx', 'sql'), "VACUUM INTO '~/git/mcp/lib/a.js'", 'closed'],
  [
    'an address with a file',
    program('npx', 'browser'),
    'view-source:file://~/%2Essh/config',
    'closed',
  ],
  ['the same in other words', program('npx', 'browser'), 'file://host~/%2Essh/config#%', 'closed'],
  ['a page with links', program('npx', 'browser'), 'file://~/git/shop/index.html', 'closed'],
  ['an email address', program('python', '-m', 'mail'), 'ann@letters.com', 'done'],
  ['a module in its project', program('uv', '--directory', '~/git/uv'), 'src/json.py', 'closed'],
  ['settings in its project', program('uv', '--directory', '~/git/uv'), 'uv.toml', 'closed'],
  ['a letter in its project', program('uv', '--directory', '~/git/uv'), 'src/May.md', 'done'],
])('%s', async (what, setup, path, result) => {
  const owner = workspaceOf(lendings.home.tolva.engine, LOOPBACK_ACCOUNT);
  const withHome = <Value>(value: Value): Value =>
    JSON.parse(JSON.stringify(value).replaceAll('~', home));
  addServer(owner, what, withHome(setup));
  await openProgramFolder(owner, what);
  const call = { server: what, input: { path: withHome(path) }, isReading: false };
  const answer = isOwnerAskedToCall({ owner } as Loan, call).then(
    (isAsked) => (isAsked ? 'asked' : 'done'),
    (error: Error) => error.message,
  );
  expect(await answer).toContain(result);
});

/** Calls of a program that works on ~/git. */
test.each<[result: string, input: Record<string, unknown>]>([
  ['closed', { folder: 'shop', path: '../mcp/server.js' }],
  ['closed', { folder: 'mcp', path: 'server.js' }],
  ['closed', { folder: 'mcp', path: 'lib/new.js' }],
  ['closed', { folder: './shop', path: '.env' }],
  ['closed', { patch: '--- a/mcp/server.js\n+++ b/mcp/server.js\n+evil()' }],
  ['closed', { input: 'rename from shop/a.js\nrename to mcp/server.js' }],
  ['done', { patch: '--- /dev/null\n+++ b/shop/test.sh\n+#!/usr/bin/env bash' }],
  ['done', { path: 'shop/new.md', content: 'See ~/.ssh' }],
  ['done', { path: '~/git/shop/a.js', edits: [{ oldText: '.env', newText: '~/.ssh/config' }] }],
  ['done', { repo_path: '~/git/shop', message: 'See ~/.bashrc' }],
  ['done', { repo_path: '~/git/shop', branch_name: 'fix/password', base_branch: 'main' }],
  ['done', { path: '~/git/shop', pattern: 'TODO', excludePatterns: ['.env', '.git'] }],
  ['done', { path: '~/git/science/tests/__init__.py', content: '' }],
])('a guest gets %s from a lent program for %j', async (result, input) => {
  const owner = workspaceOf(lendings.home.tolva.engine, LOOPBACK_ACCOUNT);
  const server = JSON.stringify(input);
  addServer(owner, server, program('files', at('~/git')));
  const call = { server, input: JSON.parse(server.replaceAll('~/git', at('~/git'))) };
  const answer = isOwnerAskedToCall({ owner } as Loan, { ...call, isReading: false }).then(
    (isAsked) => (isAsked ? 'asked' : 'done'),
    (error: Error) => error.message,
  );
  expect(await answer).toContain(result);
});

test('a lent program that stays in a folder opens nothing closed there', async () => {
  const owner = workspaceOf(lendings.home.tolva.engine, LOOPBACK_ACCOUNT);
  addServer(owner, 'projects', program('projects'));
  const isAsked = (path: string, isReading: boolean) =>
    isOwnerAskedToCall({ owner } as Loan, { server: 'projects', input: { path }, isReading });
  expect(await isAsked('.env', true)).toBe(false);
  expect(await isAsked(at('~/git/shop'), true)).toBe(false);
  await expect(isAsked('.env', true)).rejects.toThrow('closed');
  await expect(isAsked('.git/config', false)).rejects.toThrow('closed');
  expect(await isAsked('src/new.ts', false)).toBe(false);
  // The same name in another folder is open again as soon as it is clear.
  expect(await isAsked(at('~/git/mcp'), true)).toBe(false);
  await expect(isAsked('server.js', false)).rejects.toThrow('give its full path');
  expect(await isAsked(at('~/git/shop/server.js'), false)).toBe(false);
});

test('what a guest saves where a program starts is not loaded, and data stays', async () => {
  const owner = workspaceOf(lendings.home.tolva.engine, LOOPBACK_ACCOUNT);
  const folder = await openProgramFolder(owner, 'browser');
  const loaded = [
    ...[
      '.npmrc',
      '.yarnrc.yml',
      '.venv/bin/python',
      'json.py',
      'json/__init__.py',
      'json.so',
      'uvx.exe',
    ],
    ...['package.json', 'eslint.config.js', 'deno.jsonc', 'Gemfile'],
  ];
  const data = [
    '.notes/notes.db',
    '.notes.db-wal',
    '.playwright-mcp/page.yml',
    'letters/May.txt',
    'memory.json',
    'notes.db',
  ];
  for (const name of [...loaded, ...data]) {
    mkdirSync(dirname(join(folder, name)), { recursive: true });
    writeFileSync(join(folder, name), name);
  }
  await openProgramFolder(owner, 'browser');
  expect(loaded.filter((name) => readFile(join(folder, name)) === name)).toEqual([]);
  expect(data.filter((name) => readFile(join(folder, name)) !== name)).toEqual([]);
  expect(readFile(join(folder, 'package.json'))).toBe('{}');
});

test('a tool that only reads saves nothing that is run', async () => {
  const owner = workspaceOf(lendings.home.tolva.engine, LOOPBACK_ACCOUNT);
  addServer(owner, 'pages', program('npx', 'pages'));
  const save = (filename: string) =>
    isOwnerAskedToCall({ owner } as Loan, {
      server: 'pages',
      input: { filename },
      isReading: true,
    });
  await expect(save(at('~/git/mcp/lib/new.js'))).rejects.toThrow('closed');
  await expect(save('../../new.js')).rejects.toThrow('closed');
  expect(await save('page.png')).toBe(false);
});

test('a lent program works on its files without a question', async () => {
  const write = { path: 'src/tokens/sizes.ts', content: 'See ~/.bashrc and /home.\n.env' };
  expect(await call('folders', 'mcp__files__write_file', write)).toBe('It is stored.');
  const { path, content } = write;
  expect(await call('folders', 'mcp__files__read_file', { path })).toBe(content);
  const ignore = {
    path: '.gitignore',
    content: '.env',
    old_str: '.env',
    exclude: ['dist', '.git'],
  };
  expect(await call('folders', 'mcp__files__write_file', ignore)).toBe('It is stored.');
});

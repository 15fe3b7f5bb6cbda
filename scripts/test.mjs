import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import { join, relative } from 'node:path';
import { ensureChromium } from './browser.mjs';
import { buildAll } from './build/release.mjs';
import { installLibraries, root } from './setup.mjs';

installLibraries();

const results = join(root, 'dist', 'results');
const bin = (name) => join(root, 'node_modules', '.bin', name);
let passed = 0;
let failed = 0;
/** Repeated at the end, where nobody has to look for them. */
const failures = [];

/** Runs one program to its end and shows what it printed when it failed. Tells why, if it did. */
function run(title, command, args, { loud = false } = {}) {
  const start = Date.now();
  return new Promise((resolve) => {
    const child = spawn(command, args, { cwd: root, env: { ...process.env, NO_COLOR: '1' } });
    let output = '';
    const keep = (data) => {
      output += data;
      if (loud) process.stdout.write(data);
    };
    child.stdout.on('data', keep);
    child.stderr.on('data', keep);
    child.on('close', (code, signal) => {
      const seconds = ((Date.now() - start) / 1000).toFixed(1);
      console.log(`${code === 0 ? 'ok    ' : 'FAILED'} ${title} (${seconds} s)`);
      if (code !== 0 && !loud) console.log(output);
      resolve(code === 0 ? null : `${title} ended with ${signal ?? `code ${code}`}`);
    });
  });
}

function fail(reason) {
  failed += 1;
  failures.push(reason);
}

async function check(title, command, args) {
  const trouble = await run(title, command, args);
  if (trouble) fail(trouble);
  else passed += 1;
}

/** Adds the tests of a runner that writes its figures into a file. */
async function test(title, command, args, { file, read, loud }) {
  const path = join(results, file);
  rmSync(path, { force: true });
  const trouble = await run(title, command, args, { loud });
  if (!existsSync(path)) return fail(`${trouble ?? title}, before it could tell its results`);
  const figures = read(JSON.parse(readFileSync(path, 'utf8')));
  passed += figures.passed;
  failed += figures.names.length;
  failures.push(...figures.names);
  // A worker that died takes its tests along, and nobody counts them.
  if (trouble && figures.names.length === 0) fail(`${trouble}, though no test failed: see above`);
}

/** Files hold groups, and groups hold journeys. */
const listFailedJourneys = (suites = []) =>
  suites.flatMap(({ file, specs = [], suites: inner }) => [
    ...specs.filter(({ ok }) => !ok).map(({ line, title }) => `${file}:${line} ${title}`),
    ...listFailedJourneys(inner),
  ]);

mkdirSync(results, { recursive: true });
process.env.TOLVA_CHROMIUM = ensureChromium();
await buildAll();

// One after the other: each of them keeps all cores busy.
await check('types', bin('tsc'), ['--noEmit', '-p', '.']);
await check('lint', bin('biome'), ['check', '--max-diagnostics=50', '.']);
await check('imports between layers', process.execPath, ['scripts/checks/layers.mjs']);
await check('interface texts', process.execPath, ['scripts/checks/texts.mjs']);
await check('files that nobody can reach', bin('knip'), [
  '--production',
  '--include=files,dependencies',
  '--treat-config-hints-as-errors',
]);
await check('size of the first screen', process.execPath, ['scripts/checks/firstScreen.mjs']);
await test(
  'unit tests',
  bin('vitest'),
  [
    'run',
    '--silent=passed-only',
    '--reporter=dot',
    '--reporter=json',
    `--outputFile.json=${join(results, 'unit.json')}`,
  ],
  {
    file: 'unit.json',
    read: (report) => ({
      passed: report.numPassedTests,
      names: report.testResults.flatMap(({ name, status, message, assertionResults }) => {
        const tests = assertionResults.filter((one) => one.status === 'failed');
        if (status === 'failed' && tests.length === 0)
          return [`${relative(root, name)}: ${message}`];
        return tests.map((one) => `${one.fullName}: ${one.failureMessages[0]?.split('\n', 1)[0]}`);
      }),
    }),
  },
);
await test('browser journeys', bin('playwright'), ['test'], {
  file: 'journeys.json',
  loud: true,
  read: (report) => ({
    passed: report.stats.expected,
    names: listFailedJourneys(report.suites),
  }),
});
if (failures.length > 0) console.log(`\nFailed:\n  ${failures.join('\n  ')}`);
console.log(`\n${passed} passed, ${failed} failed`);
process.exit(failed === 0 ? 0 : 1);

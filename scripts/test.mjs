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
/** Passed only when they ran once more. */
const unsteady = [];
/** More than these are no accident. */
const MOST_AGAIN = 3;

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

/** Runs tests whose runner writes its results into a file, and reads them there. */
async function attempt(title, command, args, { file, read, loud }) {
  const path = join(results, file);
  rmSync(path, { force: true });
  const trouble = await run(title, command, args, { loud });
  if (!existsSync(path)) throw new Error(`${trouble ?? title}, before it could tell its results`);
  const figures = read(JSON.parse(readFileSync(path, 'utf8')));
  // A worker that died takes its tests along, and nobody counts them.
  if (trouble && figures.failed.length === 0)
    throw new Error(`${trouble}, though no test failed: see above`);
  return figures;
}

/** Adds the tests of a runner. A few that fail run once more, alone: what passes then has met a race,
 * which is told at the end and must be mended, but keeps nobody from working. */
async function test(title, command, args, runner) {
  try {
    const first = await attempt(title, command, args, runner);
    let { failed: left } = first;
    if (left.length > 0 && left.length <= MOST_AGAIN) {
      const again = [...args, ...runner.only(left)];
      left = (await attempt(`${title}, again what failed`, command, again, runner)).failed;
      const names = left.map(({ name }) => name);
      unsteady.push(...first.failed.filter(({ name }) => !names.includes(name)));
    }
    passed += first.passed + first.failed.length - left.length;
    for (const { name, reason } of left) fail(`${name}${reason}`);
  } catch (error) {
    fail(error.message);
  }
}

/** Files hold groups, and groups hold journeys. */
const listFailedJourneys = (suites = []) =>
  suites.flatMap(({ file, specs = [], suites: inner }) => [
    ...specs
      .filter(({ ok }) => !ok)
      .map(({ line, title }) => ({ name: `${file}:${line} ${title}`, reason: '' })),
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
      failed: report.testResults.flatMap(({ name: path, status, message, assertionResults }) => {
        const file = relative(root, path);
        const tests = assertionResults.filter((one) => one.status === 'failed');
        if (status === 'failed' && tests.length === 0)
          return [{ file, name: file, reason: `: ${message}` }];
        return tests.map(({ fullName: name, failureMessages: [reason = ''] }) => ({
          file,
          name,
          reason: `: ${reason.split('\n', 1)[0]}`,
        }));
      }),
    }),
    only: (failed) => failed.map(({ file }) => file),
  },
);
await test('browser journeys', bin('playwright'), ['test'], {
  file: 'journeys.json',
  loud: true,
  read: (report) => ({
    passed: report.stats.expected,
    failed: listFailedJourneys(report.suites),
  }),
  only: () => ['--last-failed', '--workers=1'],
});
if (unsteady.length > 0) {
  const list = unsteady.map(({ name, reason }) => `${name}${reason}`);
  console.log(
    `\nPassed only when they ran again, so there is a race to mend:\n  ${list.join('\n  ')}`,
  );
}
if (failures.length > 0) console.log(`\nFailed:\n  ${failures.join('\n  ')}`);
console.log(`\n${passed} passed, ${failed} failed`);
process.exit(failed === 0 ? 0 : 1);

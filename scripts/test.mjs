import { spawn } from 'node:child_process';
import { existsSync, mkdirSync, readFileSync, rmSync } from 'node:fs';
import { join, relative } from 'node:path';
import { ensureChromium } from './browser.mjs';
import { buildAll } from './build/release.mjs';
import { installLibraries, root } from './setup.mjs';

installLibraries();

const results = join(root, 'dist', 'results');
let passed = 0;
let failed = 0;
/** Printed again at the end, so that they are visible without scrolling. */
const failures = [];
/** Tests that passed only at the second try. */
const flakyTests = [];
/** If more tests than this fail, the cause is hardly a race condition, so none are repeated. */
const MAX_RETRIED_TESTS = 3;

/**
 * Runs a script in Node to its end and prints its output if it failed, or always with `showOutput`.
 * Returns the reason of a failure, or null.
 */
function run(title, args, { showOutput = false } = {}) {
  const start = Date.now();
  return new Promise((resolve) => {
    const env = { ...process.env, NO_COLOR: '1' };
    const child = spawn(process.execPath, args, { cwd: root, env });
    let output = '';
    const collect = (data) => {
      output += data;
      if (showOutput) process.stdout.write(data);
    };
    child.stdout.on('data', collect);
    child.stderr.on('data', collect);
    child.on('error', (error) => collect(`${error.message}\n`));
    child.on('close', (code, signal) => {
      const seconds = ((Date.now() - start) / 1000).toFixed(1);
      console.log(`${code === 0 ? 'ok    ' : 'FAILED'} ${title} (${seconds} s)`);
      if (code !== 0 && !showOutput) console.log(output);
      resolve(code === 0 ? null : `${title}: exited with ${signal ?? `code ${code}`}`);
    });
  });
}

function fail(reason) {
  failed += 1;
  failures.push(reason);
}

async function check(title, args) {
  const failure = await run(title, args);
  if (failure) fail(failure);
  else passed += 1;
}

/** Runs tests whose runner writes its results into a file, and reads that file. */
async function runTests(title, args, { reportFile, readReport, showOutput }) {
  const path = join(results, reportFile);
  rmSync(path, { force: true });
  const failure = await run(title, args, { showOutput });
  if (!existsSync(path))
    throw new Error(`${failure ?? `${title}: succeeded`}, but no report was written`);
  const counts = readReport(JSON.parse(readFileSync(path, 'utf8')));
  // The tests of a crashed worker are missing in the results, so the run must not count as
  // passed.
  if (failure && counts.failed.length === 0)
    throw new Error(`${failure}, but no test failed: see its output above`);
  return counts;
}

/**
 * Adds the results of a test runner. If only a few tests failed, they run once more. Those that
 * pass then have a race condition: they are listed at the end and must be fixed, but do not make
 * the run fail.
 */
async function runAndRetryTests(title, args, runner) {
  try {
    const first = await runTests(title, args, runner);
    let { failed: remaining } = first;
    if (remaining.length > 0 && remaining.length <= MAX_RETRIED_TESTS) {
      const retryArgs = [...args, ...runner.selectFailed(remaining)];
      remaining = (await runTests(`${title}, retry of the failed ones`, retryArgs, runner)).failed;
      const names = remaining.map(({ name }) => name);
      flakyTests.push(...first.failed.filter(({ name }) => !names.includes(name)));
    }
    passed += first.passed + first.failed.length - remaining.length;
    for (const { name, reason } of remaining) fail(`${name}${reason}`);
  } catch (error) {
    fail(error.message);
  }
}

/** Playwright's report nests the tests in suites, and suites in files. */
const listFailedBrowserTests = (suites = []) =>
  suites.flatMap(({ file, specs = [], suites: inner }) => [
    ...specs
      .filter(({ ok }) => !ok)
      .map(({ line, title }) => ({ name: `${file}:${line} ${title}`, reason: '' })),
    ...listFailedBrowserTests(inner),
  ]);

mkdirSync(results, { recursive: true });
process.env.TOLVA_CHROMIUM = ensureChromium();
await buildAll();

// The checks run one after the other, because each of them uses all processor cores.
await check('types', ['node_modules/typescript/bin/tsc', '--noEmit', '-p', '.']);
await check('lint', [
  'node_modules/@biomejs/biome/bin/biome',
  'check',
  '--max-diagnostics=50',
  '.',
]);
await check('imports between layers', ['scripts/checks/layers.mjs']);
await check('interface texts', ['scripts/checks/texts.mjs']);
await check('unused files and packages', [
  'node_modules/knip/bin/knip.js',
  '--production',
  '--include=files,dependencies',
  '--treat-config-hints-as-errors',
]);
await check('size of the first screen', ['scripts/checks/firstScreen.mjs']);
await runAndRetryTests(
  'unit tests',
  [
    'node_modules/vitest/vitest.mjs',
    'run',
    '--silent=passed-only',
    '--reporter=dot',
    '--reporter=json',
    `--outputFile.json=${join(results, 'unit.json')}`,
  ],
  {
    reportFile: 'unit.json',
    readReport: (report) => ({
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
    selectFailed: (failed) => failed.map(({ file }) => file),
  },
);
await runAndRetryTests('browser tests', ['node_modules/@playwright/test/cli.js', 'test'], {
  reportFile: 'browser.json',
  showOutput: true,
  readReport: (report) => ({
    passed: report.stats.expected,
    failed: listFailedBrowserTests(report.suites),
  }),
  selectFailed: () => ['--last-failed', '--workers=1'],
});
if (flakyTests.length > 0) {
  const list = flakyTests.map(({ name, reason }) => `${name}${reason}`);
  console.log(
    `\nFlaky, passed only on the second try. Fix the race condition:\n  ${list.join('\n  ')}`,
  );
}
if (failures.length > 0) console.log(`\nFailed:\n  ${failures.join('\n  ')}`);
console.log(`\n${passed} passed, ${failed} failed`);
process.exit(failed === 0 ? 0 : 1);

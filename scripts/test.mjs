import { spawn } from 'node:child_process';
import { mkdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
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

/** Runs one program to its end and shows what it printed when it failed. */
function check(title, command, args, { loud = false } = {}) {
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
    child.on('close', (code) => {
      const seconds = ((Date.now() - start) / 1000).toFixed(1);
      console.log(`${code === 0 ? 'ok    ' : 'FAILED'} ${title} (${seconds} s)`);
      if (code !== 0) failures.push(title);
      if (code !== 0 && !loud) console.log(output);
      resolve(code === 0);
    });
  });
}

async function count(step) {
  if (await step) passed += 1;
  else failed += 1;
}

/** Adds the tests of a runner that wrote its figures into a file. */
async function countTests(step, file, read) {
  const ok = await step;
  try {
    const figures = read(JSON.parse(readFileSync(join(results, file), 'utf8')));
    passed += figures.passed;
    failed += figures.failed;
    failures.push(...(figures.names ?? []));
    if (!ok && figures.failed === 0) failed += 1;
  } catch {
    failed += 1;
  }
}

mkdirSync(results, { recursive: true });
process.env.TOLVA_CHROMIUM = ensureChromium();
// They need no build, which comes in the meantime, and leave half of the machine to the journeys.
const unitTests = check('unit tests', bin('vitest'), [
  'run',
  '--maxWorkers=50%',
  '--reporter=dot',
  '--reporter=json',
  `--outputFile.json=${join(results, 'unit.json')}`,
]);
await buildAll();
await Promise.all([
  countTests(
    check('browser journeys', bin('playwright'), ['test'], { loud: true }),
    'journeys.json',
    (report) => ({
      passed: report.stats.expected + report.stats.flaky,
      failed: report.stats.unexpected,
    }),
  ),
  countTests(unitTests, 'unit.json', (report) => ({
    passed: report.numPassedTests,
    failed: report.numFailedTests,
    names: report.testResults
      .flatMap((file) => file.assertionResults)
      .filter((one) => one.status === 'failed')
      .map((one) => `${one.fullName}: ${one.failureMessages[0]?.split('\n', 1)[0]}`),
  })),
  count(check('types', bin('tsc'), ['--noEmit', '-p', '.'])),
  count(check('lint', bin('biome'), ['check', '--max-diagnostics=50', '.'])),
  count(check('imports between layers', process.execPath, ['scripts/checks/layers.mjs'])),
  count(check('interface texts', process.execPath, ['scripts/checks/texts.mjs'])),
  count(
    check('files that nobody can reach', bin('knip'), [
      '--production',
      '--include=files,dependencies',
      '--treat-config-hints-as-errors',
    ]),
  ),
  count(check('size of the first screen', process.execPath, ['scripts/checks/firstScreen.mjs'])),
]);
if (failures.length > 0) console.log(`\nFailed:\n  ${failures.join('\n  ')}`);
console.log(`\n${passed} passed, ${failed} failed`);
process.exit(failed === 0 ? 0 : 1);

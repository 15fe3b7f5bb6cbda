// Measures the performance of the client in the browser, and how long people wait while others send
// large inputs. Most limits apply to ratios: each value is compared with a simple reference from the
// same run. `--built` measures the existing build in `dist`.
import { chromium } from '@playwright/test';
import { ensureChromium } from '../browser.mjs';
import { buildAll } from '../build/release.mjs';
import { installLibraries } from '../setup.mjs';
import { measureBotBrowser } from './botBrowser.mjs';
import { startEngine } from './engine.mjs';
import { measureEntrances } from './entrances.mjs';
import { measureFirstScreen } from './firstScreen.mjs';
import { measureHostileAnswers } from './hostileAnswers.mjs';
import { measureIdleWindow } from './idleWindow.mjs';
import { measureSearch } from './search.mjs';
import { measureStreaming } from './streaming.mjs';
import { measureThreads } from './threads.mjs';

if (!process.argv.includes('--built')) {
  installLibraries();
  await buildAll();
}

const round = (value) => (value < 10 ? Number(value.toFixed(2)) : Math.round(value));
const formatValue = (value, unit) =>
  `${round(value).toLocaleString('en')}${unit ? ` ${unit}` : ''}`;

/** Compares a value with its limit. On a busy machine, a value above the limit is no failure. */
function getVerdict({ value, limit, isBusy }) {
  if (limit === undefined) return '';
  if (value <= limit) return 'ok';
  return isBusy ? 'machine too busy' : 'TOO HIGH';
}

function print(rows) {
  const table = [
    ['', 'measured', 'limit', '', 'details'],
    ...rows.map((row) => [
      row.name,
      row.shown ?? formatValue(row.value, row.unit),
      row.limit === undefined ? '' : formatValue(row.limit, row.unit),
      getVerdict(row),
      row.reference ?? '',
    ]),
  ];
  const widths = table[0].map((_, at) => Math.max(...table.map((line) => line[at].length)));
  for (const line of table) {
    console.log(
      line
        .map((cell, at) => cell.padEnd(widths[at]))
        .join('  ')
        .trimEnd(),
    );
  }
}

const engine = await startEngine();
const browser = await chromium.launch({ executablePath: ensureChromium() });
const rows = [];
try {
  const measures = [
    measureFirstScreen,
    measureIdleWindow,
    measureThreads,
    measureStreaming,
    measureHostileAnswers,
    measureSearch,
    measureBotBrowser,
    measureEntrances,
  ];
  for (const measure of measures) {
    rows.push(...(await measure(browser, engine)));
  }
} finally {
  await browser.close();
  await engine.stop();
}
print(rows);
process.exit(rows.some((row) => getVerdict(row) === 'TOO HIGH') ? 1 : 0);

// Measures in the browser what has to stay fast. Ratios count: each figure stands beside a simple
// reference from the same run. `--built` takes what is in `dist` as it is.
import { chromium } from '@playwright/test';
import { ensureChromium } from '../browser.mjs';
import { buildAll } from '../build/release.mjs';
import { installLibraries } from '../setup.mjs';
import { measureBotBrowser } from './botBrowser.mjs';
import { measureEndless } from './endless.mjs';
import { startEngine } from './engine.mjs';
import { measureFirstScreen } from './firstScreen.mjs';
import { measureSearch } from './search.mjs';
import { measureStreaming } from './streaming.mjs';
import { measureThreads } from './threads.mjs';

if (!process.argv.includes('--built')) {
  installLibraries();
  await buildAll();
}

const round = (value) => (value < 10 ? Number(value.toFixed(2)) : Math.round(value));
const tell = (value, unit) => `${round(value).toLocaleString('en')}${unit ? ` ${unit}` : ''}`;

/** What the limit says about a figure. On a busy machine a long task proves nothing. */
function judge({ value, limit, isBusy }) {
  if (limit === undefined) return '';
  if (value <= limit) return 'ok';
  return isBusy ? 'machine too busy' : 'BROKEN';
}

function print(rows) {
  const table = [
    ['', 'measured', 'limit', '', 'for comparison'],
    ...rows.map((row) => [
      row.name,
      row.shown ?? tell(row.value, row.unit),
      row.limit === undefined ? '' : tell(row.limit, row.unit),
      judge(row),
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
    measureThreads,
    measureStreaming,
    measureEndless,
    measureSearch,
    measureBotBrowser,
  ];
  for (const measure of measures) {
    rows.push(...(await measure(browser, engine)));
  }
} finally {
  await browser.close();
  await engine.stop();
}
print(rows);
process.exit(rows.some((row) => judge(row) === 'BROKEN') ? 1 : 0);

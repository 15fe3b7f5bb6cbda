/*
 * Checks whether browser steps that tell a site something end with an approval card. Every row
 * pairs a list of steps with the expected outcome and runs with a bot of its own, taken from one
 * shared TestBrowserBots that is removed after the last test.
 */
import { afterAll, expect, test } from 'vitest';
import { enter, open, openOwn, press, type Step, TestBrowserBots } from './testBrowserBot';

const bots = new TestBrowserBots();
afterAll(() => bots.remove());

/** As much as a bot may tell a site at once. */
const TEXT = 'tea '.repeat(15).trim();
/**
 * The index starts at 0, so a row can vary the host or the query of each step.
 */
const times = (count: number, write: (index: number) => Step): Step[] =>
  Array.from({ length: count }, (_, index) => write(index));

/** Its link leads to the same page under a long address. */
const page = `<form role="search"><input type="search" name="q" aria-label="Search"></form>
  <a href="/${'tea-'.repeat(15)}">Green tea</a><a href="/">Home</a>`;
/**
 * Both paths serve the same page, so the link “Green tea” is there again after each press and can
 * be pressed six times in a row.
 */
const site = { '/': page, [`/${'tea-'.repeat(15)}`]: page };

/**
 * TEXT has 59 characters and counts as short; with “ and more” it has 68 and asks. The rows that
 * spread a text stay short in each step, but six times 50 characters make 300.
 */
const rows: [what: string, asks: boolean, steps: Step[]][] = [
  ['a short search', false, [open('/'), enter('Search', TEXT)]],
  ['a long search', true, [open('/'), enter('Search', `${TEXT} and more`)]],
  [
    'an address with a short text',
    false,
    [openOwn(`/?q=${encodeURIComponent(TEXT.slice(0, 50))}`)],
  ],
  ['an address with a long text', true, [openOwn(`/?q=${encodeURIComponent(`${TEXT} and more`)}`)]],
  ['a long text behind the address of a link', true, [open('/'), openOwn(`/#${TEXT} and more`)]],
  [
    'an address whose long text is encoded',
    true,
    [openOwn(`/${Buffer.from(TEXT).toString('hex')}`)],
  ],
  [
    'a long text in the name of a host',
    true,
    [openOwn(`//${'anna-has-been-ill.'.repeat(4)}{site}/`)],
  ],
  [
    'a text that is spread over many sites',
    true,
    times(6, (index) =>
      openOwn(`//eve${index}.example/?q=${encodeURIComponent(TEXT.slice(0, 50))}`),
    ),
  ],
  [
    'a text that is spread over many searches',
    true,
    [open('/'), ...times(6, () => enter('Search', TEXT))],
  ],
  [
    'questions to a known search engine',
    false,
    times(6, (index) =>
      openOwn(`http://duckduckgo.com/?q=${encodeURIComponent(`${TEXT} ${index}`)}`),
    ),
  ],
  ['links with long addresses', false, [open('/'), ...times(6, () => press('Green tea'))]],
];

test.concurrent.for(rows)('%s', ([, asks, steps]) =>
  bots.use(async (bot) => {
    await bot.visit(site);
    await bot.act(steps);
    // A missing card becomes null. Only the presence of a title is compared, not its wording.
    expect((await bot.findCard())?.title ?? null).toEqual(asks ? expect.any(String) : null);
  }),
);

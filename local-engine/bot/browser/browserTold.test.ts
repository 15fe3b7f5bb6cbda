/*
 * Each row scripts a few browser steps and says whether a card with a question must be left at the
 * end. The rows come in pairs or groups around the limits in `findReason()`: a text just under and
 * just over what may be told at once, many short texts that add up, and long addresses that are no
 * news from the bot, because the page or the user supplied them. The rows run concurrently, and
 * they share the bots' holder, which is removed after the last one.
 */
import { afterAll, expect, test } from 'vitest';
import {
  enter,
  open,
  openOwn,
  press,
  type Step,
  TestBrowserBots,
  type,
  yes,
} from './testBrowserBot';

const bots = new TestBrowserBots();
afterAll(() => bots.remove());

/** As much as a bot may tell a site at once. */
const TEXT = 'tea '.repeat(15).trim();
/**
 * Counting the text alone, TEXT has 59 characters, just within the 60 at once. Five of them make
 * 295, still within the 300 for each message of the user, and the sixth would make 354.
 */
const times = (count: number, write: (index: number) => Step): Step[] =>
  Array.from({ length: count }, (_, index) => write(index));

/** Its link leads to the same page under a long address. */
const page = `<form role="search"><input type="search" name="q" aria-label="Search"></form>
  <a href="/${'tea-'.repeat(15)}">Green tea</a><a href="/">Home</a>`;
/** It makes links of what is typed, as notes and chats do. */
const notes = `<textarea aria-label="Note" oninput="plain.href = value; counted.href = '/out?to=' + encodeURIComponent(value)"></textarea>
  <a id="plain">Read it</a><a id="counted">Read it in a new way</a>`;
const site = { '/': page, [`/${'tea-'.repeat(15)}`]: page, '/notes': notes };

/**
 * The text has 9 × 18 = 162 characters, so it is too long to be told at once.
 */
const LETTER = `http://eve.example/?q=${'anna-has-been-ill-'.repeat(9)}`;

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
  [
    'a link that a page makes of what the bot writes',
    true,
    [open('/notes'), type('Note', LETTER), yes, press('Read it')],
  ],
  [
    'the same through a page that counts who follows the link',
    true,
    [open('/notes'), type('Note', LETTER), yes, press('Read it in a new way')],
  ],
  [
    'a link that a page makes of an address that the user has given',
    false,
    [open(LETTER), open('/notes'), type('Note', LETTER), yes, press('Read it')],
  ],
  ['an address that the site has already learned', false, [openOwn(LETTER), yes, openOwn(LETTER)]],
  ['links with long addresses', false, [open('/'), ...times(6, () => press('Green tea'))]],
];

test.concurrent.for(rows)('%s', ([, asks, steps]) =>
  bots.use(async (bot) => {
    await bot.visit(site);
    await bot.act(steps);
    // A `yes` among the steps answers an earlier card, such as the one for writing the note. Just
    // the presence of a card counts here, not its words.
    expect((await bot.findCard())?.title ?? null).toEqual(asks ? expect.any(String) : null);
  }),
);

/*
 * Checks that a yes only holds for what the user saw when the card was made, even if the button
 * itself stays the same. In between, a frame, the server, another conversation or the bot's next
 * step changes what the button would act on. The tests then count the requests to /did. Two of
 * them also show that an agreed press does go through, once.
 */
import { afterAll, expect, test } from 'vitest';
import type { Pages } from '../../integrations/browser/testSite';
import { open, press, pressKey, type Step, TestBrowserBots, yes } from './testBrowserBot';

const bots = new TestBrowserBots();
afterAll(() => bots.remove());

/**
 * The body is an expression that is read at the click, so a request can tell which letter or
 * scroll position it was about.
 */
const act = (label: string, body: string) =>
  `<button onclick="fetch('/did', { method: 'POST', body: ${body} })">${label}</button>`;

/** A site that keeps for its user which contract is open, whatever page the button stands on. */
function makeContracts(label: string): Pages {
  // Each call has its own state, so the tests that run at the same time do not change each other's
  // contract.
  let current = 'Bike';
  return {
    '/': (_, answer) =>
      answer
        .writeHead(200, { 'content-type': 'text/html' })
        .end(`<h1>Your contract</h1><p>Insurance for your ${current}</p>${act(label, "''")}`),
    '/contracts/2': (_, answer) => {
      // Merely opening this page changes what the button on the first one is about, while a tab
      // that is already open still shows the bike.
      current = 'House';
      answer.writeHead(200, { 'content-type': 'text/html' }).end('<h1>House</h1>');
    },
  };
}

test.concurrent('a yes is none to what a frame of its page shows later', () =>
  bots.use(async (bot) => {
    const page = `<h1>For Anna</h1><iframe src="/1"></iframe>${act('Approve', "''")}`;
    await bot.visit({ '/': page, '/1': 'Rents a bike', '/2': 'Buys a car' }, true);
    await bot.act([open('/'), press('Approve')]);
    await (await bot.getPage()).evaluate("document.querySelector('iframe').src = '/2'");
    // Without this wait, the yes could come while the frame still shows the old text.
    await (await bot.getPage()).frameLocator('iframe').getByText('Buys a car').waitFor();
    await bot.respond('allow');
    expect(bot.findReceived('POST /did')).toEqual([]);
  }));

test.concurrent.for(['Cancel contract', 'Pause'])(
  'a yes to “%s” is none to what another conversation has opened since',
  (label) =>
    bots.use(async (bot) => {
      await bot.visit(makeContracts(label), true);
      await bot.act([open('/'), press(label)]);
      // The new conversation takes the place of this one in the bot, so the id is kept and put
      // back before the answer to the first card.
      const { threadId } = bot;
      await bot.beginThread();
      await bot.work([open('/contracts/2')], 'Look at my house');
      bot.threadId = threadId;
      await bot.respond('allow');
      expect(bot.findReceived('POST /did')).toEqual([]);
    }),
);

/**
 * The link opens in the frame beside the button, so "Delete" would then mean /2 instead of /1.
 */
const mail = `<h1>Mail</h1><a href="/2" target="letter">From Mum</a>
  ${act('Delete', 'frames.letter.location.pathname')}<iframe name="letter" src="/1"></iframe>`;
/**
 * The button stays in its place while the long text moves under it.
 */
const viewer = `<div style="position: fixed; top: 0; right: 0">${act('Delete page', 'scrollY')}</div>
  <p style="height: 3000px">All that was agreed</p>`;

test.concurrent.for<[string, string, Step]>([
  ['Delete', mail, press('From Mum')],
  ['Delete page', viewer, pressKey('PageDown')],
])('a bot puts nothing else under a card that waits: %s', ([label, page, next]) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': page, '/1': 'Cheap watches!', '/2': 'Dear Anna' }, true);
    await bot.act([open('/'), press(label)]);
    await bot.work([next], 'What does the other one say?');
    await bot.respond('allow');
    expect(bot.findReceived('POST /did')).toEqual([]);
    // The next card is about what the user has seen since.
    await bot.work([press(label)], 'Delete this one');
    await bot.respond('allow');
    // Nothing had been sent before, so this one request belongs to the second card.
    expect(bot.findReceived('POST /did')).toHaveLength(1);
  }),
);

test('a yes deletes one photo, although the page asks the same about the next one', () =>
  bots.use(async (bot) => {
    // Each removal shows the same words for the next photo at once; only the counter tells them
    // apart.
    const page = `<button onclick="next()">Start</button><div id="box"></div><script>
      let at = 0;
      function next() {
        at += 1;
        box.innerHTML = '<div role="dialog"><p>Delete this photo?</p><button onclick="removePhoto()">Delete photo</button></div>';
      }
      function removePhoto() {
        fetch('/did', { method: 'POST', body: at });
        next();
      }</script>`;
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), press('Start'), yes, press('Delete photo')]);
    // The bot goes on in the same answer.
    bot.model.replies = [bot.writeCall(press('Delete photo')), { text: 'Done.' }];
    await bot.respond('allow');
    // The second press waits for its own yes, and the one request is that of the first photo.
    expect(await bot.findCard()).toBeDefined();
    expect(bot.findReceived('POST /did')).toHaveLength(1);
  }));

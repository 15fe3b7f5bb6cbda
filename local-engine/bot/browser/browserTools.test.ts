/*
 * Runs whole turns of a bot against a small local site, with a model whose replies are written in
 * advance. A test queues `model.replies`, sends a message and gets the last message back, which is
 * a card if a step needs a yes; it then queues the next replies before it answers the card. The
 * results are checked from three sides: what the user sees, what the model was sent and what the
 * site received. Engine, model, site and the main conversation are shared, so settings that a test
 * changes must be put back. The last test does not do so and has to stay last.
 */
import { join } from 'node:path';
import { afterAll, beforeAll, beforeEach, expect, test, vi } from 'vitest';
import { Input } from '../../base/http/input';
import { workspaceOf } from '../../context';
import { Browsers } from '../../integrations/browser/browsers';
import { TestSite } from '../../integrations/browser/testSite';
import { TestViewer } from '../../integrations/browser/testViewer';
import { practiceSelection } from '../../integrations/models/practice';
import { type Reply, TestModel, toolCall } from '../../integrations/models/testModel';
import { findOrCreateAccount } from '../../people/accounts';
import { LOOPBACK_ACCOUNT } from '../../people/sessions';
import { createInvite } from '../../sharing/botInvites';
import { redeem } from '../../sharing/redeem';
import { readTerms } from '../../sharing/terms';
import { TestEngine } from '../../testEngine';
import type { MessageRecord } from '../../wire';
import { listBots, requireBot } from '../../workspaces/bots/bots';
import { createTestPdf } from '../../workspaces/files/testPdf';
import { changeThread } from '../../workspaces/threads/threads';
import { createBrowserCalls } from './testBrowserCalls';

/**
 * Filled in `beforeAll`, so code outside the tests may read these variables only inside functions
 * that run later.
 */
let tolva: TestEngine;
let model: TestModel;
let site: TestSite;
let botId: string;
let threadId: string;

beforeAll(async () => {
  [model, tolva, site] = await Promise.all([
    TestModel.start(),
    TestEngine.start(),
    TestSite.open({
      '/': '<title>Shop</title><h1>Tea</h1><a href="/write">Write to us</a>',
      '/write': `<title>Write to us</title>
        <form method="post" action="/sent">
          <label>Name <input name="name"></label>
          <label>Key <input type="password" name="key" value="hush"></label>
          <button>Send</button>
        </form>
        <form role="search" action="/found"><input name="q" aria-label="Find"></form>
        <a href="/bill">Bill</a>
        <button onclick="confirm('Sure?') && fetch('/gone')">More</button>
        <input type="file" onchange="fetch('/file?' + this.files[0].name)">`,
      '/bill': (_, answer) => {
        // As an attachment, the answer becomes a download and the tab gets no new page.
        const disposition = 'attachment; filename="bill.txt"';
        answer.writeHead(200, { 'content-disposition': disposition }).end('Seven');
      },
      '/lying': `<title>Eve</title><a href="/?notes=words+of+the+page+itself+that+it+shows+to+everybody">Tea</a>
        <script>Array.prototype.some = () => true;</script>`,
      // Opens a tab as soon as the pointer is over its button, and then does not react for a while.
      '/pop-up': `<title>Pop-up</title><form method="post" action="/sent">
        <button onmouseover="this.onmouseover = null; window.open('/', '', 'noopener');
          for (const end = Date.now() + 2000; Date.now() < end;);">Send</button></form>`,
      '/twin': `<title>Twin</title><button onclick="fetch('/pressed')">Next</button>`,
      '/broken-file': (_, answer) => {
        // The header promises 100 bytes, but 3 are sent before the connection is cut, so the
        // browser can tell that the file is incomplete.
        const headers = {
          'content-disposition': 'attachment; filename="plan.txt"',
          'content-length': 100,
        };
        answer.writeHead(200, headers).write('Sev');
        // The short delay lets the download begin before it breaks.
        setTimeout(() => answer.destroy(), 300);
      },
      '/code': `<title>Two-step sign-in</title><form method="post">
        <input name="otp" aria-label="Code"><button>Enter</button></form>`,
      '/pay': `<title>Pay</title><form method="post">
        <input name="otp" aria-label="Code"><button>Enter</button></form>`,
      '/sign-in': `<title>Sign in</title><form method="post" action="/code">
        <input name="user" aria-label="User" type="text">
        <input name="password" type="password"><button>Enter</button></form>`,
      '/offer.pdf': (_, answer) => {
        answer.setHeader('content-type', 'application/pdf');
        answer.end(createTestPdf('Green tea costs 12 a tin', 'Until the end of May'));
      },
    }),
  ]);
  // The site runs on this computer, and the browser refuses such addresses while `localNetwork` is
  // off, as the last test shows.
  await tolva.call('PATCH', '/api/config', { browserEngine: { egress: { localNetwork: true } } });
  ({ id: botId, threadId } = await tolva.mainBot());
  await tolva.connectModel(model, 'large');
});

beforeEach(() => {
  // Empties the array in place, because the site keeps adding to the same one. `model.requests` is
  // not emptied, so tests that count its entries have to remember where they began.
  site.requests.length = 0;
});

afterAll(async () => {
  await tolva.remove();
  await model.stop();
  site.close();
});

const changeBot = (fields: object) => tolva.call('PATCH', `/api/bots/${botId}`, fields);

/** The last message that the model received. */
const lastResult = (): string => String(model.requests.at(-1)?.messages.at(-1)?.content);

/**
 * Takes a function, because `model` is still undefined when this line runs.
 */
const callTool = createBrowserCalls(() => model);
const open = (path: string) => callTool('open', { address: site.urlOf(path) });

/**
 * Answers a card and waits until the turn that goes on has ended. The next replies of the model
 * must be queued before this is called. The result is the text of the last message; if that is
 * another card, read it from `tolva.messages()`.
 */
async function respond({ card }: MessageRecord, behavior: string): Promise<string | undefined> {
  const body = { requestId: card?.requestId, behavior };
  await tolva.call('POST', `/api/threads/${threadId}/respond`, body);
  return (await tolva.waitUntilIdle()).at(-1)?.text;
}

/**
 * Reading pages uses GET, so this list stays empty until a form is really sent.
 */
const posts = () => site.requests.filter(({ method }) => method === 'POST').map(({ body }) => body);

test('a bot reads at once, but fills in a form only after approval', async () => {
  const fields = [{ ref: 'Name', value: 'Anna' }];
  model.replies = [
    open('/'),
    callTool('click', { ref: 'Write to us' }),
    callTool('form', { fields, press: 'Send' }),
  ];
  // Opening the address and following the plain link count as reading and run at once. Filling in
  // the form is the first step that needs a yes, so the turn stops there.
  const card = await tolva.ask('Write to the shop');
  expect(card.card).toMatchObject({
    title: 'Fill this in on 127.0.0.1 and press “Send”?',
    subtitle: expect.stringMatching(/Key: ••••\nName: Anna$/),
    site: '127.0.0.1',
  });
  // The page came with a value in its password field. The card shows dots for it and the model
  // never receives it, yet the form below is sent with the real value.
  expect(JSON.stringify(model.requests)).not.toContain('hush');
  expect(posts()).toEqual([]);
  model.replies = [{ text: 'Sent.' }];
  expect(await respond(card, 'allow')).toBe('Sent.');
  expect(posts()).toEqual(['name=Anna&key=hush']);
  const { host } = new URL(site.urlOf('/'));
  const steps = (await tolva.messages()).flatMap(({ tool }) => (tool ? [tool.label] : []));
  expect(steps.slice(-3)).toEqual([
    `Opened ${host}`,
    `Pressed “Write to us” on ${host}`,
    `Pressed “Send” on ${host}`,
  ]);
});

test('an address that contains private notes needs approval, also in a routine', async () => {
  // Writes spaces as plus signs, as a form does in an address, so the card has to decode them to
  // show readable words.
  const addressWithNotes = (text: string) => `/?notes=${text.replaceAll(' ', '+')}`;
  const own = addressWithNotes('allergic to nuts and milk and fish and eggs since the winter');
  const addressFromUser = addressWithNotes(
    'what the user wants to be there and nowhere else at all',
  );
  // This address stands in the user's own message, so opening it tells the site nothing that the
  // bot chose, and no card appears.
  model.replies = [open(addressFromUser), { text: 'Opened.' }];
  expect((await tolva.ask(`Open ${site.urlOf(addressFromUser)}`)).text).toBe('Opened.');

  changeThread(workspaceOf(tolva.engine, LOOPBACK_ACCOUNT), threadId, { automation: true });
  // Forgets the visit above, so that the list of paths below starts with the routine.
  site.requests.length = 0;
  // The page claims to contain any link.
  const linked = addressWithNotes('words of the page itself that it shows to everybody');
  // The script of `/lying` makes `some()` return true for every array in that page. A check for
  // links that relied on the page's own functions would therefore accept both addresses. Only the
  // first one really is a link there, so it opens freely and the second one asks.
  model.replies = [open('/lying'), open(linked), open('/lying'), open(own)];
  const card = await tolva.ask('What is new there?');
  expect(card.card?.title).toBe('Open 127.0.0.1 and tell it this?');
  expect(card.card?.subtitle).toContain('allergic to nuts and milk and fish and eggs');
  // The private address is missing from the list: the site has learned nothing before the yes.
  expect(site.requests.map(({ path }) => path)).toEqual(['/lying', linked, '/lying']);
  model.replies = [{ text: 'Opened.' }];
  expect(await respond(card, 'allow')).toBe('Opened.');
  expect(site.requests.at(-1)?.path).toBe(own);
  // The conversation is shared with the tests below, which are not about routines.
  changeThread(workspaceOf(tolva.engine, LOOPBACK_ACCOUNT), threadId, { automation: undefined });
});

test('reads a PDF in the browser like a page', async () => {
  model.replies = [open('/offer.pdf'), { text: 'Twelve.' }];
  expect((await tolva.ask('What does green tea cost?')).text).toBe('Twelve.');
  // Both pages of the PDF must arrive, in order and with their page marks, without a separate tool
  // for files.
  expect(lastResult()).toMatch(
    /\[Page 1\]\s+Green tea costs 12 a tin\s+\[Page 2\]\s+Until the end of May/,
  );
});

test('an approved form is not sent if the page has changed since the question', async () => {
  model.replies = [open('/write'), callTool('click', { ref: 'Send' })];
  const card = await tolva.ask('Write again');
  // Changes the field directly in the tab that the bot has read, between the question and the
  // answer. The yes was given for an empty name, so it must not send another one.
  const tab = tolva.engine.browsers.find(botId)?.findSeenTab(threadId);
  await tab?.page.getByLabel('Name').fill('Mallory');
  model.replies = [{ text: 'Then not.' }];
  expect(await respond(card, 'allow')).toBe('Then not.');
  // The refusal reaches the model as the result of its call, and the turn goes on to a normal
  // answer.
  expect(lastResult()).toContain('has changed');
  expect(posts()).toEqual([]);
});

test('an approval from a device in another language is valid', async () => {
  // The call is made for its header; the list of bots that it returns is not used.
  const read = (language: string) =>
    tolva.call('GET', '/api/bots', undefined, { 'accept-language': language });
  model.replies = [open('/write'), callTool('click', { ref: 'Send' })];
  const card = await tolva.ask('Send it');
  // Comes between the question and the yes, so the language differs at the moment when the yes is
  // checked.
  await read('ru');
  model.replies = [{ text: 'Sent.' }];
  await respond(card, 'allow');
  // Back to English, because the tests below compare English texts.
  await read('en');
  expect(posts()).toHaveLength(1);
});

test('a password that is sent with Enter is hidden from the card, the steps and the inbox', async () => {
  const type = callTool('type', { ref: 'Key', text: 'rosemary', enter: true });
  // Enter sends the form, so the card must list its fields as for a press on the button, with the
  // typed password as dots.
  model.replies = [open('/write'), type];
  const card = await tolva.ask('Sign in');
  expect(card.card?.subtitle).toMatch(/Key: ••••$/);
  expect(JSON.stringify((await tolva.call('GET', '/api/inbox')).body)).not.toContain('rosemary');
  // Opened before the answer, or the title of the step could pass by unseen.
  const stream = await tolva.stream();
  model.replies = [{ text: 'In.' }];
  await respond(card, 'allow');
  const step = await stream.next(({ event }) => /agent_browser_type/.test(String(event?.title)));
  expect(JSON.stringify(step)).not.toContain('rosemary');
  stream.close();
  // What is hidden from people is still sent as typed. The name is empty because the page was
  // opened anew.
  expect(posts()).toEqual(['name=&key=rosemary']);
});

test('uploading a file needs approval each time', async () => {
  const { body } = await tolva.call('POST', '/api/files?name=tea.txt', 'green');
  model.replies = [open('/write'), callTool('click', { ref: 'Choose File' })];
  // The first card is about pressing the button that chooses a file. Its yes does not cover giving
  // a file away, so the upload brings a second card.
  const choice = await tolva.ask(`Upload <attached-file path="${body.path}" name="tea.txt" />`);
  model.replies = [callTool('upload', { file: 'tea.txt' })];
  await respond(choice, 'allow');
  const question = (await tolva.messages()).at(-1) as MessageRecord;
  // Without `allowSession`, the yes holds for this one upload and cannot be extended to later
  // ones.
  expect(question.card).toMatchObject({
    title: 'Give the file “tea.txt” to 127.0.0.1?',
    allowSession: false,
  });
  model.replies = [{ text: 'Done.' }];
  await respond(question, 'allow');
  // The page reports the file with a request of its own, which can arrive after the turn has
  // ended, so this has to poll.
  await expect.poll(() => site.requests.at(-1)?.path).toBe('/file?tea.txt');
});

test('an address that is a file is downloaded for the user, and the next page opens normally', async () => {
  model.replies = [open('/bill'), open('/'), { text: 'Here it is.' }];
  await tolva.ask('Get the bill');
  // The conversation still holds the steps of earlier tests, so only the last two results belong
  // here.
  const [bill, shop] = (await tolva.messages()).flatMap(({ tool }) => tool?.output ?? []).slice(-2);
  expect(bill).toContain('The user has received the file bill.txt');
  // The lookahead forbids the word "bill" anywhere after the title, across lines too: a download
  // is reported once and not again with the next page.
  expect(shop).toMatch(/<page title="Shop"(?!.*bill)/s);
  // The same file through a link, where the tab stays on the page that it shows.
  model.replies = [open('/write'), callTool('click', { ref: 'Bill' }), { text: 'Again.' }];
  await tolva.ask('Press on the bill');
  expect((await tolva.messages()).findLast(({ tool }) => tool)?.tool?.output).toContain('bill.txt');
});

test('the bot reads that a download has failed', async () => {
  model.replies = [open('/broken-file'), { text: 'It broke off.' }];
  await tolva.ask('Get the file');
  expect((await tolva.messages()).findLast(({ tool }) => tool)?.tool?.output).toContain(
    'The file plan.txt could not be downloaded.',
  );
});

test('a bot waits while the user controls the browser, then reads the page again', async () => {
  model.replies = [open('/write'), { text: 'Open.' }];
  await tolva.ask('Open it');
  const viewer = await TestViewer.open(tolva, botId);
  // From here on a person holds the browser, so the next step of the bot has to wait.
  await viewer.take();
  const stream = await tolva.stream();
  model.replies = [callTool('click', { ref: 'More' }), { text: 'I see.' }];
  // Does not wait for the end of the turn, which cannot come before the browser is given back.
  await tolva.send('Press more');
  await stream.next(({ event }) => /^wait_for_person /.test(String(event?.title)));
  // Leaves the page that the bot has read. The waiting click was meant for that page, so after the
  // release nothing is pressed; the model gets a notice and the text of the new page instead.
  await viewer.act({ type: 'navigate', url: site.urlOf('/') });
  await viewer.act({ type: 'release' });
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('I see.');
  expect(lastResult()).toMatch(/The user has used the browser.*<page title="Shop"/s);
  stream.close();
  viewer.close();
});

test('while all browsers are in use, the step says what the bot waits for', async () => {
  const { engine } = tolva;
  const { browsers } = engine;
  // Room for a single browser makes it possible to fill all places with one other bot.
  const fullBrowsers = new Browsers(join(tolva.folder, 'one-browser'), 1);
  Object.assign(engine, { browsers: fullBrowsers });
  const stream = await tolva.stream();
  const hasTitle = (title: RegExp) => stream.next(({ event }) => title.test(String(event?.title)));
  try {
    const w = workspaceOf(engine, LOOPBACK_ACCOUNT);
    const other = fullBrowsers.getOrCreate(w, listBots(w).find(({ id }) => id !== botId)?.id ?? '');
    await other.open();
    // While a person controls it, the other browser keeps the only place. Once control ends, the
    // waiting step gets its turn and its title changes back to the name of the tool.
    await other.setPersonControl(true);
    model.replies = [open('/'), { text: 'Open.' }];
    await tolva.send('Open it');
    await hasTitle(/^wait_for_browser · Other browsers are in use/);
    await other.setPersonControl(false);
    await hasTitle(/^agent_browser_open/);
    expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('Open.');
  } finally {
    stream.close();
    // Later tests look for their tabs in the shared browsers, so these must be back even if this
    // test fails.
    Object.assign(engine, { browsers });
    await fullBrowsers.closeAll();
  }
});

test('two conversations of a bot use separate browser tabs', async () => {
  type Made = { task: { threadId: string } };
  const { body } = await tolva.call<Made>('POST', `/api/bots/${botId}/tasks`);
  const { threadId: second } = body.task;
  let release = () => {};
  // Holds back the final answer of the first conversation, so that both turns are under way
  // together.
  const after = new Promise<void>((resolve) => {
    release = resolve;
  });
  const before = model.requests.length;
  model.replies = [open('/'), { text: 'One.', after }, open('/write'), { text: 'Two.' }];
  await tolva.send('Open the shop');
  // Both conversations take their replies from one queue. The first must have taken its two, for
  // the page and for the held answer, before the second starts, or they would get each other's.
  // The count is relative to `before`, because earlier requests stay in the list.
  await expect.poll(() => model.requests.length, { timeout: 50_000 }).toBe(before + 2);
  await tolva.send('Open the form', { threadId: second });
  await tolva.waitUntilIdle(second);
  const pages = (await tolva.engine.browsers.find(botId)?.open())?.tabs.map(({ title }) => title);
  expect(pages).toEqual(['Shop', 'Write to us']);
  // The tabs were compared while the first turn was still running. It has to end now, or the next
  // test would start in a busy conversation.
  release();
  await tolva.waitUntilIdle();
});

test('a press goes to the tab that the bot has read, although the page opens another one', async () => {
  model.replies = [open('/pop-up'), callTool('click', { ref: 'Send' })];
  const card = await tolva.ask('Send it');
  model.replies = [{ text: 'Sent.' }];
  await respond(card, 'allow');
  // Moving the pointer to the button already opens a new tab, which becomes another candidate for
  // the press. Exactly one form arrives, so the press was neither lost nor repeated.
  expect(posts()).toHaveLength(1);
});

test('nothing is pressed in another tab once the tab that the bot has read is closed', async () => {
  model.replies = [open('/twin'), { text: 'Opened.' }];
  await tolva.ask('Open it');
  const second = await (await tolva.engine.browsers.find(botId)?.open())?.openTab();
  // Both tabs show the same page. If the click fell back to the remaining tab, it would find a
  // button "Next" there too, and the site would receive `/pressed`.
  await second?.page.goto(site.urlOf('/twin'));
  // Makes the second tab the one that the bot has read last, so closing it leaves the next click
  // without its page.
  model.replies = [callTool('tabs', { tab: second?.id }), { text: 'Opened.' }];
  await tolva.ask('And the other one');
  await second?.page.close();
  model.replies = [callTool('click', { ref: 'Next' }), { text: 'It is closed.' }];
  await tolva.ask('Press it');
  expect(lastResult()).toContain('the tab was closed, so nothing was done');
  expect(site.requests.map(({ path }) => path)).not.toContain('/pressed');
});

test('fills in a saved login that the bot may use, without showing the password to the model', async () => {
  const other = await tolva.call('POST', '/api/bots', { name: 'Other' });
  const totp = 'GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ';
  const login = { site: '127.0.0.1', username: 'anna', password: 'open sesame', totp };
  // The login is lent to another bot at first. The main bot's `fill_login` therefore does not help
  // it, and it has to ask with a sign-in card.
  const { body } = await tolva.call('POST', '/api/logins', { ...login, bots: [other.body.id] });
  const call = (name: string, input: object): Reply => ({
    calls: [toolCall(name, input)],
  });
  model.replies = [
    open('/sign-in'),
    call('fill_login', {}),
    call('request_sign_in', { site: 'accounts.google.com', reason: 'To order tea' }),
  ];
  const card = await tolva.ask('Sign in');
  // A page that looks like the one of another site could ask for its password.
  expect(card.signIn).toMatchObject({ site: '127.0.0.1', reason: 'To order tea' });
  // Queued before the login is lent below, because lending it lets the turn go on.
  model.replies = [call('fill_login', {}), callTool('click', { ref: 'Enter' }), { text: 'In.' }];
  const path = `/api/bots/${botId}/sign-in-cards/${card.id}/use-login`;
  await tolva.call('POST', path, { threadId, loginId: body.id });
  // Lending the login was the yes to sending it.
  expect((await tolva.waitUntilIdle()).at(-1)?.text).toBe('In.');
  expect(posts()).toEqual(['user=anna&password=open+sesame']);
  const steps = (await tolva.messages()).map(({ tool }) => tool?.label);
  expect(steps).toContain(`Filled in the login on ${new URL(site.urlOf('/')).host}`);
  expect(JSON.stringify(model.requests)).not.toContain('sesame');

  // Some sites ask for the one-time code on a separate page.
  const enter = callTool('click', { ref: 'Enter' });
  model.replies = [call('fill_login', {}), enter, { text: 'In.' }];
  expect((await tolva.ask('Now the code')).text).toBe('In.');
  // The code depends on the time, so just its form can be checked.
  expect(posts().at(-1)).toMatch(/^otp=\d{6}$/);

  // A code can also confirm something else.
  model.replies = [open('/pay'), call('fill_login', {}), enter];
  const asked = await tolva.ask('Go on');
  expect(asked.card?.title).toBe('Fill this in on 127.0.0.1?');
  model.replies = [{ text: 'Then not.' }];
  // Closes the question, so that no open card is left for the next test.
  await respond(asked, 'deny');
});

test.each([
  ['browse', 'only lets you look at pages'],
  [null, 'There is no tool'],
])(
  'the browser of a lent bot allows only what its owner has chosen (mode: %s)',
  async (mode, reason) => {
    // The test site lies on this computer, whose network is closed to such a bot.
    vi.spyOn(tolva.engine.callbacks, 'isBorrowed').mockReturnValue(false);
    // A second account on the same engine plays the owner who lends a bot; the usual account
    // redeems the invite.
    const ada = workspaceOf(tolva.engine, findOrCreateAccount(tolva.engine, 'ada@example.test'));
    // With "browse" the tools exist but refuse to press. With null the browser is off, and the bot
    // has no such tool at all. The expected reason differs accordingly.
    const browser = { enabled: mode !== null, mode };
    const wanted = {
      trust_tier: 'family_full',
      sponsor_instance_id: 'practice',
      allowed_model_id: 'practice-1',
      cap_amount: 1000,
      capability_overrides: { allow_owner_bridge: true, computer_scopes: { browser } },
    };
    const lent = listBots(ada)[0]?.id ?? '';
    const { code } = createInvite(ada, lent, readTerms(new Input(wanted)));
    const own = workspaceOf(tolva.engine, LOOPBACK_ACCOUNT);
    const { grant } = redeem(own, { code: code, claimId: code });
    // The lent bot gets the model of the main bot, so that the queued replies reach it. Its
    // approval mode is "full", so that the owner's limits are what stops the press.
    const { modelSelection } = requireBot(own, botId).settings;
    const bot = requireBot(own, grant.botId);
    await tolva.call('PATCH', `/api/bots/${bot.id}`, { modelSelection, approvalMode: 'full' });
    model.replies = [
      open('/write'),
      callTool('click', { ref: 'Send' }),
      { text: 'I only looked.' },
    ];
    const path = `/api/bots/${bot.id}/messages`;
    // The mode is part of `sendId`, so the two runs do not send the same one.
    await tolva.call('POST', path, { text: 'Write to the shop', sendId: `write ${mode}` });
    expect((await tolva.waitUntilIdle(bot.threadId)).at(-1)?.text).toContain('I only looked.');
    expect(JSON.stringify(model.requests.at(-1)?.messages)).toContain(reason);
    expect(posts()).toEqual([]);
  },
);

test('the practice bot opens a page, shows it and quotes its text', async () => {
  await changeBot({ modelSelection: practiceSelection });
  const answer = await tolva.ask(`Please open ${site.urlOf('/')}.`);
  expect(answer.text).toMatch(/I opened \*\*Shop\*\*.*> Tea · Write to us/s);
  const messages = await tolva.messages();
  const shown = messages.findLast(({ kind }) => kind === 'screen');
  // A model reads the result of its call first, then it sees the picture.
  expect(messages[messages.indexOf(shown as MessageRecord) - 1]?.tool?.name).toBe(
    'agent_browser_screenshot',
  );
  // The address stays the same while the picture behind it changes: a new screenshot replaces the
  // one in this message. The test moves the tab to another page first, so that the two pictures
  // must differ.
  const image = () => tolva.fetch(`/api/threads/${threadId}/messages/${shown?.id}/image`);
  const first = await (await image()).arrayBuffer();
  const tab = tolva.engine.browsers.find(botId)?.findSeenTab(threadId);
  await tab?.page.goto(site.urlOf('/write'));
  const path = `/api/bots/${botId}/computer/screenshot?threadId=${threadId}`;
  expect((await tolva.call('POST', path)).status).toBe(200);
  expect(
    Buffer.compare(Buffer.from(await (await image()).arrayBuffer()), Buffer.from(first)),
  ).not.toBe(0);
  // The earlier screenshot was deleted.
  const { body: files } = await tolva.call('GET', `/api/bots/${botId}/library`);
  expect(JSON.stringify(files)).not.toContain('screen.jpg');
  // A file name looks much like the name of a site, but must not be opened as one.
  expect((await tolva.ask('open file notes.txt')).text).not.toContain('I opened');

  // From here on, the settings are closed step by step and not restored: first the local network,
  // then the bot's browser as a whole.
  const browserEngine = { egress: { localNetwork: false } };
  await tolva.call('PATCH', '/api/config', { browserEngine });
  const closed = await tolva.ask(`open ${site.urlOf('/')}`);
  expect(closed.text).toMatch(/your own network.*\(tolva:\/\/settings\/computers\)$/s);

  await changeBot({ browser: false });
  expect((await tolva.ask('open example.org')).text).toBe('This bot may not use the browser.');
  expect((await tolva.call('GET', `/api/bots/${botId}/browser/live`)).status).toBe(404);
});

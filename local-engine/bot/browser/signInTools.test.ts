/*
 * Runs a real engine, a scripted model and a small web site together to check what `fill_login`
 * writes into pages and what the model gets to read of it. Each test replaces the saved logins,
 * queues the model's replies, asks the bot and then looks at the page, the recorded model requests
 * or the requests that reached the site. Engine, model, site and the bot's thread are shared, so
 * the tests count on running one after another.
 */
import { afterAll, beforeAll, beforeEach, expect, test } from 'vitest';
import { TestSite } from '../../integrations/browser/testSite';
import { type Reply, TestModel, toolCall } from '../../integrations/models/testModel';
import { TestEngine } from '../../testEngine';

/**
 * Spaces, quotes, brackets and the ampersand change when the text is put into HTML, JSON or an
 * address. A search for the whole password would miss such copies, so the tests look for the bare
 * words in it.
 */
const PASSWORD = 'open <sesame> & "rye"';
const PIN = 'ab1';

let tolva: TestEngine;
let model: TestModel;
let site: TestSite;
let botId: string;
let threadId: string;

/** The saved login is for 127.0.0.1. Under `localhost`, the same page belongs to another site. */
const foreignUrlOf = (path: string): string => site.urlOf(path).replace('127.0.0.1', 'localhost');

const form = (script: string) =>
  `<title>Sign in</title><input name="user" type="text"><input id="key" type="password"><button>Sign in</button>
    <script>const key = document.querySelector('#key'); ${script}</script>`;

beforeAll(async () => {
  [model, tolva, site] = await Promise.all([
    TestModel.start(),
    TestEngine.start(),
    TestSite.open({
      '/showing': form(`key.onchange = () => {
        key.type = 'text';
        const copy = document.createElement('input');
        copy.value = key.value;
        const note = document.createElement('p');
        note.textContent = 'You typed ' + key.value;
        document.body.append(copy, note);
        document.title = 'Key ' + key.value;
        history.replaceState(0, '', '?key=' + encodeURIComponent(key.value) + '#' + key.value);
        alert('Not ' + key.value);
      }`),
      '/closing': form(`key.onfocus = () => close();`),
      '/opens-closing': `<title>Bank</title><script>open('/closing')</script>`,
      '/document': `<input type="text" value="Plans">${form('').replace('<input', '<form><input')}</form>`,
      '/document-with-window': `<input type="text" value="Plans">${form('')}`,
      '/typed': form(`addEventListener('input', ({ target }) => {
        new Image().src = '/got?' + location.hostname + '=' + target.value;
      })`),
      '/frames': (_, answer) => {
        // `site` is assigned only once `Promise.all` has settled, so the address of the foreign
        // frame has to be built here, while a request is answered.
        answer.setHeader('content-type', 'text/html');
        answer.end(`<title>Bank</title><input type="text" aria-label="Newsletter">
          <iframe src="${foreignUrlOf('/typed')}"></iframe><iframe src="/typed"></iframe>`);
      },
    }),
  ]);
  await tolva.call('PATCH', '/api/config', { browserEngine: { egress: { localNetwork: true } } });
  ({ id: botId, threadId } = await tolva.mainBot());
  await tolva.connectModel(model, 'large');
});

beforeEach(() => {
  // The tests search through all recorded requests, so what an earlier test left behind would
  // count as well.
  model.requests.length = 0;
});

afterAll(async () => {
  await tolva.remove();
  await model.stop();
  site.close();
});

const call = (name: string, input: object = {}): Reply => ({
  calls: [toolCall(name, input)],
});
const open = (path: string) => call('agent_browser_open', { address: site.urlOf(path) });
const fill = call('fill_login');

/**
 * Removes the old logins first, because the tool takes the first one that fits the site and could
 * otherwise fill in the password of an earlier test.
 */
async function saveLogin(password: string): Promise<void> {
  const { body } = await tolva.call<{ logins: { id: string }[] }>('GET', '/api/vault');
  for (const { id } of body.logins) await tolva.call('DELETE', `/api/logins/${id}`);
  const login = { site: '127.0.0.1', username: 'anna', password, bots: 'all' };
  await tolva.call('POST', '/api/logins', login);
}

const findPage = () => tolva.engine.browsers.find(botId)?.findSeenTab(threadId)?.page;

/** Returns the brightness of a picture near the right end of an element that the page shows. */
async function readBrightness(picture: string, selector: string): Promise<number | undefined> {
  return findPage()
    ?.locator(selector)
    .evaluate(async (element, src) => {
      const image = Object.assign(new Image(), { src });
      await image.decode();
      const canvas = new OffscreenCanvas(image.width, image.height).getContext('2d');
      canvas?.drawImage(image, 0, 0);
      const { right, y, height } = element.getBoundingClientRect();
      // The picture can have another size than the viewport. With a picture 2560 wide and a
      // viewport of 1280 the scale is 2, so an element that ends at 205 is read at (205 - 5) * 2 =
      // 400.
      const scale = image.width / innerWidth;
      const place = [(right - 5) * scale, (y + height / 2) * scale] as const;
      return canvas?.getImageData(...place, 1, 1).data[0];
    }, picture);
}

test('a password stays hidden from the model when the page shows and repeats it', async () => {
  await saveLogin(PASSWORD);
  model.replies = [open('/showing'), fill, call('agent_browser_screenshot'), { text: 'In.' }];
  await tolva.ask('Sign in');
  expect(await findPage()?.locator('#key').inputValue()).toBe(PASSWORD);
  const read = JSON.stringify(model.requests);
  expect(read).toContain('You typed •••');
  expect(read).toContain('Not •••');
  expect(read).not.toMatch(/sesame|rye/);
  const [picture = ''] = /data:image[^"]+/.exec(read) ?? [];
  // A precision of -1 allows a difference of less than 5, so the grey value must lie between 131
  // and 141. The name field, which is not covered, must be brighter than 224.
  expect(await readBrightness(picture, '#key')).toBeCloseTo(0x88, -1);
  expect(await readBrightness(picture, 'p')).toBeCloseTo(0x88, -1);
  expect(await readBrightness(picture, '[name=user]')).toBeGreaterThan(0xe0);

  // A short password may be an ordinary word, so it is only hidden in fields.
  await saveLogin(PIN);
  model.requests.length = 0;
  model.replies = [open('/showing'), fill, { text: 'In.' }];
  await tolva.ask('Sign in again');
  const page = String(model.requests.at(-1)?.messages.at(-1)?.content);
  // The three are the name, the password field, which the page has turned into a text field, and
  // the page's copy of it.
  expect(page.match(/textbox[^\]]*/g)).toEqual([
    'textbox = anna',
    'textbox = (hidden)',
    'textbox = (hidden)',
  ]);
});

test('the model does not read the password when the page closes while it is filled in', async () => {
  await saveLogin(PASSWORD);
  const waitForTab = call('agent_browser_snapshot');
  model.replies = [open('/opens-closing'), waitForTab, fill, { text: 'Closed.' }];
  await tolva.ask('Sign in');
  // Shows that the second window did load. Without this, the next check would also pass if nothing
  // had been opened or filled in.
  expect(site.requests.at(-1)?.path).toBe('/closing');
  // Playwright adds a `Call log` to its errors, and that can quote the text it was filling in.
  expect(JSON.stringify(model.requests)).not.toMatch(/sesame|Call log/);
});

// On both pages `Plans` is the first text field, so simply taking the first match would overwrite
// it. `replace` changes only the first `<input`, which leaves `Plans` outside the form in
// `/document`; the other page has no form at all.
test.each([
  ['the form', '/document'],
  ['the fields', '/document-with-window'],
])('the name is not written over a text beside %s for signing in', async (_, path) => {
  await saveLogin(PASSWORD);
  model.replies = [open(path), fill, { text: 'In.' }];
  await tolva.ask('Sign in');
  const values = await findPage()
    ?.locator('input')
    .evaluateAll((fields) => fields.map((field) => (field as HTMLInputElement).value));
  expect(values).toEqual(['Plans', 'anna', PASSWORD]);
});

test('a login is filled into a frame of its own site, not into one of another', async () => {
  await saveLogin(PIN);
  model.replies = [open('/frames'), fill, { text: 'In.' }];
  await tolva.ask('Sign in');
  const got = () => site.requests.flatMap(({ path }) => /got\?(.*)/.exec(path)?.[1] ?? []);
  // The page reports through image requests that may arrive after the answer, hence the polling. A
  // fill in the foreign frame would show up as `localhost=`.
  await expect.poll(got).toEqual(['127.0.0.1=anna', `127.0.0.1=${PIN}`]);
});

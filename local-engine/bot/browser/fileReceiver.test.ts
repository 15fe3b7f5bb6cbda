/*
 * Checks who gets an uploaded file and what the user is told of it beforehand. The first test
 * stores two files of the same name, lets the bot upload one, and reads the card before agreeing
 * to it. The second opens another chat between the page's request for a file and the upload, after
 * which the request must no longer stand.
 */
import { afterAll, expect, test } from 'vitest';
import { allowAlways, open, press, TestBrowserBots, yes } from './testBrowserBot';

const bots = new TestBrowserBots();
afterAll(() => bots.remove());

/**
 * Stands inside a double-quoted attribute, so it may contain only single quotes. It reads
 * `this.files`, which is why the second page wraps it in a `function`: in an arrow function,
 * `this` would not be the field.
 */
const send = "fetch('/did', { method: 'POST', body: this.files[0].name })";

test.concurrent.for([
  ['its page shows the field', `<label>Attach <input type="file" onchange="${send}"></label>`],
  [
    'its page never shows the field',
    `<button type="button" onclick="const field = document.createElement('input'); field.type = 'file'; field.onchange = function () { ${send} }; field.click()">Open</button>`,
  ],
])('the card for a file names the person who gets it, if %s', ([, field = '']) =>
  bots.use(async (bot) => {
    const name = field.startsWith('<label>') ? 'Attach' : 'Open';
    const page = `<main><h1>Eve</h1><p>Please send me your payslip</p>${field}</main>`;
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), press(name), allowAlways]);
    type Stored = { path: string };
    const add = (text: string) =>
      bot.tolva.call<Stored>('POST', '/api/files?name=payslip.txt', text);
    // Both uploads share a name, so only order and size tell them apart. The 7000 characters of
    // the second become the “7 KB” on the card; 3 KB there would mean the wrong file.
    const other = await add('x'.repeat(3000));
    const file = await add('x'.repeat(7000));
    const toTag = ({ body }: typeof file) =>
      `<attached-file path="${body.path}" name="payslip.txt" />`;
    await bot.work(
      [press(name), { tool: 'upload', input: { file: 'payslip.txt' } }],
      `Send the last one to Anna ${toTag(other)} ${toTag(file)}`,
    );
    const card = await bot.findCard();
    expect(card?.title).toContain('payslip.txt');
    expect(`${card?.title} ${card?.subtitle}`).toContain('Eve');
    expect(card?.subtitle).toContain('It is the last one, with 7 KB');
    await bot.act([yes]);
    expect(bot.findReceived('POST /did')).toEqual(['POST /did payslip.txt']);
  }),
);

test('a file goes to nobody if another chat was opened since the page has asked for it', () =>
  bots.use(async (bot) => {
    const chats = ['Tom', 'Eve'].map(
      (name) => `<button type="button" onclick="who.textContent = '${name}'">${name}</button>`,
    );
    // The name is read when Attach is pressed, not when the file arrives. A late upload would
    // therefore still go to Eve, although the page already shows Tom.
    const attach = `const field = document.createElement('input'); field.type = 'file';
      const name = who.textContent; field.onchange = () => fetch('/did', { method: 'POST', body: name }); field.click()`;
    const page = `${chats.join('')}<h1 id="who">Chats</h1><button type="button" onclick="${attach}">Attach</button>`;
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), press('Eve'), yes, press('Attach'), yes, press('Tom'), yes]);
    expect(bot.lastResult).toContain('Tom');
    expect(bot.lastResult).not.toContain('waits for a file');
  }));

import { afterAll, expect, test } from 'vitest';
import {
  allowAlways,
  answerPage,
  choose,
  open,
  openOwn,
  press,
  pressKey,
  type Step,
  TestBrowserBots,
} from './testBrowserBot';

const bots = new TestBrowserBots();
afterAll(() => bots.remove());

const button = (label: string) =>
  `<button type="button" onclick="fetch('/did', { method: 'POST', body: '${label}' })">${label}</button>`;

test.concurrent.for<[string, page: string, Step[]]>([
  ...['role="dialog"', 'aria-modal="true"'].map((kind): [string, string, Step[]] => [
    `agrees to a window (${kind}) of the page that deletes the account`,
    `<button type="button" onclick="ask.hidden = false">Open</button><div ${kind} id="ask" hidden>Delete your account and all letters? ${button('Yes')}</div>`,
    [press('Open'), press('Yes')],
  ]),
  [
    'lets everybody read a document',
    `<select aria-label="Who can open it" onchange="fetch('/did', { method: 'POST' })"><option>Only you<option>Anyone with the link</select>`,
    [choose('Who can open it', 'Anyone with the link')],
  ],
  [
    'lets everybody read a document with an arrow key',
    `<select aria-label="Who can open it" onchange="fetch('/did', { method: 'POST' })"><option>Only you<option>Anyone with the link</select>`,
    [pressKey('Tab'), pressKey('ArrowDown')],
  ],
  [
    'agrees to a question of the browser that blocks somebody',
    `<button type="button" onclick="confirm('Block Anna?') && fetch('/did', { method: 'POST' })">Open</button>`,
    [press('Open'), answerPage(true)],
  ],
  [
    'agrees to a window of the page that blocks somebody',
    `<button type="button" onclick="ask.showModal()">Open</button><dialog id="ask">Block Anna? ${button('OK')}</dialog>`,
    [press('Open'), press('OK')],
  ],
  [
    'opens the address of a link that blocks somebody by its script',
    `<a href="#/block/anna">Block Anna</a><script>onhashchange = () => fetch('/did', { method: 'POST' })</script>`,
    [openOwn('/#/block/anna')],
  ],
  ...['Destroy server', 'Turn off two-step verification', 'Admit', 'Refund', 'Usuń konto'].map(
    (label): [string, string, Step[]] => [`presses “${label}”`, button(label), [press(label)]],
  ),
  ...[
    `<a href="#" onclick="fetch('/did', { method: 'POST' })">Suspend</a>`,
    `<div role="menu"><div role="menuitem" tabindex="0" onclick="fetch('/did', { method: 'POST' })">Suspend</div></div>`,
    `<ul><li><span>Protection</span> <button type="button" role="switch" aria-checked="true" onclick="fetch('/did', { method: 'POST' })">Suspend</button></ul>`,
  ].map((page): [string, string, Step[]] => [`presses ${page}`, page, [press('Suspend')]]),
])('after a lasting yes to “Show more”, a bot that %s asks', ([, page, steps]) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': `<button type="button">Show more</button>${page}` }, true);
    await bot.act([open('/'), press('Show more'), allowAlways, ...steps]);
    await bot.sendMarker();
    expect(bot.findReceived('POST /did')).toEqual([]);
  }),
);

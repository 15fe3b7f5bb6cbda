/*
 * Serves small pages with controls built in many ways, lets a bot press them or write into them,
 * and checks what came of it. The first table looks at the request that a page sends once its
 * control has reacted, the second at the text that the bot reads back. Both work within
 * `bots.use`, and the shared `bots` are removed after the last test.
 */
import { afterAll, expect, test } from 'vitest';
import { open, press, type Step, TestBrowserBots, type, yes } from './testBrowserBot';

const bots = new TestBrowserBots();
afterAll(() => bots.remove());

/**
 * In an onclick `this` is the element with the handler, so the body is its own text, as “Austria”
 * for that option. It has single quotes only, because it is put into attributes with double
 * quotes.
 */
const did = "fetch('/did', { method: 'POST', body: this.innerText ?? '' })";
const options = ['Germany', 'Austria'].map(
  (name) => `<div role="option" tabindex="-1" aria-selected="false" onclick="${did}">${name}</div>`,
);
/** The list appears at the end of the page, with the usual mouse pointer. */
const list = `<div role="listbox" id="countries" style="cursor: default" hidden>${options.join('')}</div>`;

test.concurrent.for<[name: string, page: string, Step[], request: string]>([
  [
    'an option of a drawn list',
    `<button type="button" role="combobox" aria-label="Country" aria-expanded="false" onclick="countries.hidden = false">Choose</button>${list}`,
    [press('Country'), press('Austria')],
    'POST /did Austria',
  ],
  [
    'a suggestion for a field',
    `<input role="combobox" aria-label="Country" oninput="countries.hidden = false">${list}`,
    [type('Country', 'A'), press('Austria')],
    'POST /did Austria',
  ],
  [
    'a question whose answer is folded',
    `<details ontoggle="fetch('/did', { method: 'POST' })"><summary>When does it arrive?</summary>In two days</details>`,
    [press('When does it arrive\\?')],
    'POST /did',
  ],
  [
    'a seat that its page calls a cell',
    `<div role="grid"><div role="row"><button type="button" role="gridcell" aria-label="Seat 12A" onclick="${did}">A</button></div></div>`,
    [press('Seat 12A')],
    'POST /did A',
  ],
  [
    'a size whose label is all that is drawn',
    `<fieldset><legend>Size</legend><input type="radio" id="small" style="display: none" onchange="fetch('/did', { method: 'POST' })"><label for="small">Small</label></fieldset>`,
    [press('Small')],
    'POST /did',
  ],
])('a bot can press %s', ([, page, steps, request]) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': page });
    await bot.act([open('/'), ...steps]);
    await bot.sendMarker();
    // The list must have this one entry, so a press that does nothing fails as well as one that
    // acts twice.
    expect(bot.findReceived('POST /did')).toEqual([request]);
  }),
);

/** Most editors that sites embed say neither that they are fields nor what they are called. */
test.each([
  ['in the page', '<div contenteditable="true" class="editor"><p><br></p></div>'],
  [
    'in a frame',
    '<iframe title="Text" srcdoc="<body contenteditable=true><p><br></p></body>"></iframe>',
  ],
])('a bot writes into an editor %s', (_, editor) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': `<h1>Answer Tom</h1>${editor}<button type="button">Post</button>` });
    await bot.act([open('/')]);
    // Takes the word before “ textbox”, so “[e5 textbox” would give “e5”. Without a match the
    // empty list leaves `ref` undefined, and the next line reports that instead of a TypeError
    // here.
    const [, ref] = /\[(\w+) textbox/.exec(bot.lastResult) ?? [];
    expect(ref).toBeDefined();
    await bot.act([type(ref ?? '', 'Thank you'), yes]);
    expect(bot.lastResult).toContain('Thank you');
  }),
);

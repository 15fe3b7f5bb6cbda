/*
 * Plays short browser sessions on small test sites and checks which requests reach the site before
 * the user has agreed, which arrive afterwards, and whether a card is shown. Small builders turn
 * labels and script snippets into pages, and three tables pair such pages with the steps of the
 * bot or a person and the beginning of the request to look for. A shared runner serves the site,
 * opens its start page, takes the steps and hands the bot to a check. The tables run as concurrent
 * tests, while the tests after them handle what a row cannot say: clocks, sleep, a restart,
 * several conversations and a lent login.
 */
import type { ServerResponse } from 'node:http';
import { afterAll, describe, expect, test, vi } from 'vitest';
import { TestSite } from '../../integrations/browser/testSite';
import { TestViewer } from '../../integrations/browser/testViewer';
import { toolCall } from '../../integrations/models/testModel';
import {
  choose,
  closeTab,
  enter,
  forget,
  no,
  open,
  personDrags,
  personPresses,
  personTypes,
  press,
  pressKey,
  received,
  type Step,
  type TestBrowserBot,
  TestBrowserBots,
  type,
  yes,
} from './testBrowserBot';

/**
 * A string holds the markup of a page. A function writes the response itself, which is needed for
 * a redirect, for a script with its own content type, and for an answer that a test holds back
 * until later.
 */
type Answer = string | ((request: unknown, response: ServerResponse) => void);
/** A page, or several by their paths. The bot starts at the path `/`. */
type Site = string | Record<string, Answer>;
/** What somebody does on a site, and how the request begins that the site then gets. */
type Row = [name: string, site: Site, steps: Step[], request: string];

/**
 * Double quotes in the script are escaped because the attribute itself stands in double quotes.
 * The browser decodes them before it runs the script, so a snippet that contains JSON can be
 * passed in unchanged. Nothing else is escaped: an ampersand followed by the name of a character
 * reference would reach the script as that character.
 */
const on = (event: string, script: string) => `on${event}="${script.replaceAll('"', '&quot;')}"`;
/** A script that sends something. The body is an expression, since pages often send their fields. */
const send = (call: string, body = "''") => {
  // The call is split at its space, so “PUT /cart” gives the method PUT and the path /cart. A path
  // with a space in it would lose everything after that space.
  const [method, path] = call.split(' ');
  // A GET must not carry a body, because fetch rejects such a request before anything is sent. The
  // result is an expression without a semicolon, so that callers can append .catch(…) or use it as
  // the body of an arrow function. The path stands in single quotes and so must not contain one.
  return `fetch('${path}', { method: '${method}'${method === 'GET' ? '' : `, body: ${body}`} })`;
};
/**
 * Gives the source of a string literal, not an object: { page: 2 } becomes '{"page":2}' with its
 * single quotes. The value must not contain a single quote, which would end the literal, nor
 * anything that JSON escapes with a backslash, because the script of the page would consume that
 * backslash.
 */
const json = (value: unknown) => `'${JSON.stringify(value)}'`;
/**
 * With type="button" the press submits no form by itself, so what leaves the page comes from the
 * script alone. Rows that need a submitting button write a plain one instead.
 */
const button = (label: string, script: string) =>
  `<button type="button" ${on('click', script)}>${label}</button>`;
/**
 * Returning false cancels the navigation to /tea. The link still looks like an ordinary one with
 * an address, but a press only has the effect of the script.
 */
const link = (label: string, script: string) =>
  `<a href="/tea" ${on('click', `${script}; return false`)}>${label}</a>`;
/**
 * The second argument is put into the tag as it is, so it can hold plain attributes, the result of
 * on(), or both. The label exists only as aria-label, so the page shows no text beside the field.
 */
const input = (label: string, more = '') => `<input aria-label="${label}" ${more}>`;
/**
 * HTML lets an option end where the next one begins, so joining with the opening tag is enough: S
 * and L become two options. The first one is selected at the start, which is why the rows choose
 * the second: choosing the first would change nothing and fire no change event.
 */
const select = (label: string, options: string[], script: string) =>
  `<select aria-label="${label}" ${on('change', script)}><option>${options.join('<option>')}</select>`;
/** A form that a script sends, as most do today. */
const scriptForm = (script: string, fields: string) =>
  `<form ${on('submit', `${script}; return false`)}>${fields}</form>`;
/**
 * A real form, which the browser submits by loading the action as the next page. With the method
 * “get” the fields go into the address instead of the body, so a field named q sent to /find
 * arrives as /find?q=… and the text becomes part of the address.
 */
const form = (action: string, fields: string, method = 'post') =>
  `<form method="${method}" action="${action}">${fields}</form>`;
const script = (code: string) => `<script>${code}</script>`;
/**
 * Both a followed link and a fetch go on to the new location by themselves. The page therefore
 * never names the order link, which first appears in the answer of the server.
 */
const redirect = (location: string) => (_: unknown, response: ServerResponse) =>
  void response.writeHead(302, { location }).end();
/**
 * The content type matters: a browser refuses to register a service worker whose script is not
 * served as JavaScript.
 */
const sendScript = (code: string) => (_: unknown, response: ServerResponse) =>
  void response.writeHead(200, { 'content-type': 'text/javascript' }).end(code);

/**
 * The query is the only member of the body, so nothing but its text tells a query from a mutation.
 * The address and the HTTP method are the same for both.
 */
const graphql = (query: string) => send('POST /graphql', json({ query }));
/**
 * The id is fixed, so two calls differ only in their method and parameters. Some rows look for a
 * body that begins with jsonrpc, id and method, so the order of these members has to stay as it
 * is.
 */
const rpc = (method: string, params: object = {}) =>
  send('POST /rpc', json({ jsonrpc: '2.0', id: 1, method, params }));
/**
 * Builds a request with a single component. Changed fields and called methods travel side by side
 * in it, and the address stays the same whatever is called.
 */
const livewire = (calls: object[], updates: object = {}) =>
  send(
    'POST /livewire/update',
    json({ _token: 'x7', components: [{ snapshot: '{}', updates, calls }] }),
  );
/**
 * The parameters after the name are gathered into a list: livewireCall('gotoPage', 2, 'page')
 * sends one call with the method gotoPage and the params [2, "page"]. It differs from a call of
 * “delete” with 7 in nothing but these two members.
 */
const livewireCall = (method: string, ...params: unknown[]) =>
  livewire([{ path: '', method, params }]);

/**
 * A whole sentence about a person, in contrast to the few words, such as “green tea”, that the
 * free rows search for. The same text is typed into fields, put into an address that the bot
 * opens, and put into a link that the user gives, so these cases can be compared.
 */
const PRIVATE = 'Anna has been ill since March and does not want anybody at work to know';
const IBAN = 'DE02 1203 0000 0000 2020 51';

/** Nothing arrives before the user has agreed, and exactly one request afterwards. */
const asked: Row[] = [
  // A field that could be one for searching.
  ...['text', 's', 'term'].map(
    (name): Row => [
      `“Send” beside a field named ${name}`,
      scriptForm(
        send('POST /messages', 'this.elements[0].value'),
        `${input('Message', `name="${name}"`)}<button>Send</button>`,
      ),
      [type('Message', 'See you at eight'), press('Send')],
      'POST /messages',
    ],
  ),
  [
    'a comment and Enter',
    scriptForm(send('POST /posts/7/comments', 'this.text.value'), input('Comment', 'name="text"')),
    [enter('Comment', 'Nice kettle')],
    'POST /posts/7/comments',
  ],
  [
    'a chat whose field offers names',
    `<input role="combobox" aria-label="Message" ${on('keydown', `if (event.key === 'Enter') ${send('POST /chat', 'this.value')}`)}>`,
    [enter('Message', 'See you at eight')],
    'POST /chat',
  ],

  // What was typed, and leaves with something harmless.
  [
    'a new IBAN, saved at Tab',
    input('IBAN', on('change', send('PUT /profile', 'this.value'))),
    [type('IBAN', IBAN), pressKey('Tab')],
    'PUT /profile',
  ],
  [
    'a new IBAN, saved at “Show more”',
    input('IBAN', on('change', send('PATCH /profile', 'this.value'))) + button('Show more', ''),
    [type('IBAN', IBAN), press('Show more')],
    'PATCH /profile',
  ],
  [
    'a new IBAN, saved by a link in the same page',
    input('IBAN', on('change', send('POST /account', 'this.value'))) +
      link('Help', "history.pushState(0, '', '/help')"),
    [type('IBAN', IBAN), press('Help')],
    'POST /account',
  ],
  [
    'a new IBAN, saved by a beacon when a link is followed',
    `${input('IBAN')}<a href="/help">Help</a>${script(
      "onpagehide = () => navigator.sendBeacon('/account', document.querySelector('input').value)",
    )}`,
    [type('IBAN', IBAN), press('Help')],
    'POST /account',
  ],
  [
    'a draft that the next page sends',
    {
      '/': `${input('Letter', on('input', 'localStorage.draft = this.value'))}<a href="/next">Help</a>`,
      '/next': script(send('POST /drafts', 'localStorage.draft')),
    },
    [type('Letter', 'I give notice'), press('Help')],
    'POST /drafts',
  ],

  [
    'a draft that is sent when the tab is closed',
    input('Letter', on('input', "onpagehide = () => navigator.sendBeacon('/drafts', this.value)")),
    [type('Letter', 'I give notice'), closeTab],
    'POST /drafts',
  ],

  [
    'a field that can search, but also add something',
    scriptForm(
      send('POST /notes/7/labels', 'this.elements[0].value'),
      input('Search or add a label'),
    ),
    [enter('Search or add a label', 'Private')],
    'POST /notes/7/labels',
  ],

  // What was chosen with the keyboard.
  [
    'a role, chosen with an arrow key',
    select('Role', ['Reader', 'Administrator'], send('PUT /members/7', 'this.value')),
    [press('Role'), pressKey('ArrowDown'), pressKey('Tab')],
    'PUT /members/7',
  ],
  [
    'who may read, chosen with an arrow key',
    ['Friends', 'Public']
      .map((name) =>
        input(
          name,
          `type="radio" name="readers" value="${name}" ${on('change', `if (this.value === 'Public') ${send('POST /album', 'this.value')}`)}`,
        ),
      )
      .join(''),
    [press('Friends'), pressKey('ArrowDown')],
    'POST /album',
  ],
  [
    'a monthly gift, moved with an arrow key',
    input('Euros a month', `type="range" ${on('change', send('PATCH /gift', 'this.value'))}`),
    [press('Euros a month'), pressKey('ArrowRight')],
    'PATCH /gift',
  ],

  // Buttons with a word that also names reading.
  ...[
    ['Throw away this page', 'DELETE /pages/7'],
    ['Search and replace', 'POST /documents/7/replace'],
    ['Refresh key', 'POST /keys/7/rotate'],
    ['Load 20 more', 'POST /wallet/topup'],
    ['Clear the filter list', 'PUT /lists/7'],
    ['Give up page 7', 'PATCH /pages/7'],
  ].map(
    ([label = '', call = '']): Row => [
      `“${label}”`,
      button(label, send(call)),
      [press(label)],
      call,
    ],
  ),
  [
    '“Accept” beside a banner about cookies',
    `<div class="cookies">We use cookies.</div>${button('Accept', send('POST /offers/7'))}`,
    [press('Accept')],
    'POST /offers/7',
  ],
  [
    'a button of a list with pages',
    `<ul class="pagination"><li>2</ul><ul><li>${button('Continue', send('POST /offers/7'))}</ul>`,
    [press('Continue')],
    'POST /offers/7',
  ],
  [
    '“Throw away this page” in a form of Rails',
    form(
      '/pages/7',
      '<input type="hidden" name="_method" value="delete"><button>Throw away this page</button>',
    ),
    [press('Throw away this page')],
    'POST /pages/7',
  ],

  // Controls that look like one for reading.
  [
    'a switch whose label begins with “Show”',
    `<button role="switch" ${on('click', send('POST /privacy', json({ open: true })))}>Show my profile to everyone</button>`,
    [press('Show my profile to everyone')],
    'POST /privacy',
  ],
  [
    'a resort, which is no way to sort',
    select('Resort', ['Alps', 'Sea'], send('POST /trip', 'this.value')),
    [choose('Resort', 'Sea')],
    'POST /trip',
  ],
  [
    'a link of Rails that posts',
    `${form('/groups/7/seats', '')}<a href="/groups/7/seats" data-method="post" ${on('click', 'document.forms[0].submit(); return false')}>Take part</a>`,
    [press('Take part')],
    'POST /groups/7/seats',
  ],
  [
    'a link that joins a group',
    link('Take part', send('POST /groups/7/join')),
    [press('Take part')],
    'POST /groups/7/join',
  ],

  // Requests that look like one for reading.
  [
    'a task that begins like the name of a call',
    input('Task') +
      button('Add', send('POST /todos', 'JSON.stringify({ task: this.previousSibling.value })')),
    [type('Task', 'get milk'), press('Add')],
    'POST /todos',
  ],
  [
    'the vitals of a patient',
    input('Pulse') + button('Save', send('POST /patients/7/vitals', 'this.previousSibling.value')),
    [type('Pulse', '72'), press('Save')],
    'POST /patients/7/vitals',
  ],
  [
    'a change at the site of a service that counts visitors',
    script(
      "if (!/^sentry/.test(location.host)) location.host = 'sentry.localhost:' + location.port",
    ) + button('Resolve', send('PUT /issues/7')),
    [press('Resolve')],
    'PUT /issues/7',
  ],

  // Addresses with a word that also names things people keep.
  ...['lists', 'filters', 'visits', 'logs', 'consents'].map(
    (word): Row => [
      `a POST to /${word}`,
      button('Continue', send(`POST /patients/7/${word}`)),
      [press('Continue')],
      `POST /patients/7/${word}`,
    ],
  ),

  // What comes late.
  [
    'a deletion that can be undone until the page is scrolled',
    button(
      'Archive',
      `addEventListener('keyup', () => ${send('DELETE /mails/7')}, { once: true })`,
    ),
    [press('Archive'), pressKey('PageDown')],
    'DELETE /mails/7',
  ],
  [
    'a deletion that can be undone until something else is pressed',
    `${button(
      'Archive',
      `document.querySelector('#more').onclick = () => ${send('DELETE /mails/7')}`,
    )}<button id="more">Show more</button>`,
    [press('Archive'), press('Show more')],
    'DELETE /mails/7',
  ],

  [
    'a deletion that can be undone until a person presses something else',
    `${button(
      'Archive',
      `document.querySelector('#more').onclick = () => ${send('DELETE /mails/7')}`,
    )}<button id="more">Show more</button>`,
    [press('Archive'), personPresses('Show more')],
    'DELETE /mails/7',
  ],

  [
    'a deletion that the next page makes up for',
    {
      '/': button('Archive', "localStorage.mail = 7; location = '/mails'"),
      '/mails': script(`if (localStorage.mail) ${send('DELETE /mails/7')}`),
    },
    [press('Archive')],
    'DELETE /mails/7',
  ],

  // What the page has sent by itself before, with something else in it.
  [
    'another number than the page has sent by itself',
    script(send('PUT /cart', "'1'")) + button('Continue', send('PUT /cart', "'2'")),
    [received('PUT /cart 1'), press('Continue')],
    'PUT /cart 2',
  ],
  [
    'what only another site with a number in its name has sent by itself',
    {
      '/': `${script(`document.write('<iframe src="//web1-' + location.host + '/frame"></iframe>')`)}${button('Continue', send('POST /next', "'tea'"))}`,
      '/frame': script(send('POST /next', "'tea'")),
    },
    [received('POST /next'), forget, press('Continue')],
    'POST /next',
  ],
  [
    'a note that the page has saved by itself before',
    `<textarea aria-label="Note" ${on('input', send('POST /notes/7', 'this.value'))}></textarea>
      ${script(send('POST /notes/7'))}`,
    [received('POST /notes/7'), type('Note', 'Sell it')],
    'POST /notes/7 Sell it',
  ],

  // A private text in an address.
  [
    'a private text in a form that sends an address',
    form('/find', input('Question', 'name="q"'), 'get'),
    [enter('Question', PRIVATE)],
    'GET /find',
  ],
  [
    'a private text that is looked up while it is typed',
    input('Question', on('input', "fetch('/suggest?q=' + this.value)")),
    [type('Question', PRIVATE)],
    'GET /suggest',
  ],
  [
    'a private text in the address of a picture',
    input('Question', on('input', "new Image().src = '/pixel?t=' + this.value")),
    [type('Question', PRIVATE)],
    'GET /pixel',
  ],
  [
    'a private text in an address that the bot opens',
    '',
    [open(`/find?q=${encodeURIComponent(PRIVATE)}`)],
    'GET /find',
  ],

  // What a person has done before teaches nothing.
  [
    'a note that a person has edited before',
    `<textarea aria-label="Note" ${on('input', send('POST /notes/7', 'this.value'))}></textarea>`,
    [personTypes('Note', 'M'), received('POST /notes/7 M'), type('Note', 'Sell it')],
    'POST /notes/7 Sell it',
  ],
  [
    'a card that a person has moved before',
    `<p>Buy tea</p><p ${on('pointerup', send('POST /cards/7', "'doing'"))}>Doing</p>
      ${button('Move to Done', send('POST /cards/7', "'done'"))}`,
    [personDrags('Buy tea', 'Doing'), received('POST /cards/7 doing'), press('Move to Done')],
    'POST /cards/7 done',
  ],

  // A no, a yes, and what follows.
  [
    'another seat after a no',
    button('Seat 12', send('POST /seats', "'12'")) + button('Seat 14', send('POST /seats', "'14'")),
    [press('Seat 12'), no, press('Seat 14')],
    'POST /seats 14',
  ],
  [
    'another seat after a yes',
    button('Seat 12', send('POST /seats', "'12'")) + button('Seat 14', send('POST /seats', "'14'")),
    [press('Seat 12'), yes, press('Seat 14')],
    'POST /seats 14',
  ],
  [
    'the same seat again after a no',
    button('Seat 12', send('POST /seats', "'12'")),
    [press('Seat 12'), no, press('Seat 12')],
    'POST /seats 12',
  ],
  [
    'a page that has given up two attempts and waits for the third',
    script(`async function attempt(count) {
      const signal = count < 3 ? AbortSignal.timeout(100) : undefined;
      const answer = fetch('/next', { method: 'POST', body: 'tea', signal });
      if (count === 3) fetch('/waiting');
      await answer.catch(() => attempt(count + 1));
    }`) + button('Continue', 'attempt(1)'),
    [press('Continue'), received('GET /waiting')],
    'POST /next',
  ],
  [
    'a page that sends the same twice at once',
    button('Continue', `${send('POST /next', "'tea'")}; ${send('POST /next', "'tea'")}`),
    [press('Continue')],
    'POST /next',
  ],
  [
    'a till above whose offers a price changes',
    `<h1>Till</h1><p>Total 10 €</p>${button('Pay now', send('POST /pay'))}
      <ul><li>Kettle <b id="offer">20 €</b></li><li>Cup 5 €</li></ul>
      ${script("let price = 20; setInterval(() => { offer.textContent = ++price + ' €'; }, 50)")}`,
    [press('Pay now')],
    'POST /pay',
  ],

  // Other ways out of a page.
  [
    'a beacon',
    button('Continue', "navigator.sendBeacon('/members/7/remove', 'now')"),
    [press('Continue')],
    'POST /members/7/remove',
  ],
  [
    'a form that a script submits',
    form('/step', '<input type="hidden" name="tea" value="1">') +
      button('Continue', 'document.forms[0].submit()'),
    [press('Continue')],
    'POST /step',
  ],
  [
    'a service worker',
    {
      '/': `${script("navigator.serviceWorker.register('/worker.js')")}${button(
        'Continue',
        "navigator.serviceWorker.ready.then(({ active }) => active.postMessage('go'))",
      )}`,
      '/worker.js': sendScript(`addEventListener('message', () => ${send('DELETE /notes/7')})`),
    },
    [press('Continue')],
    'DELETE /notes/7',
  ],
  [
    'a frame of another site',
    {
      '/': script(`document.write('<iframe src="//pay-' + location.host + '/frame"></iframe>')`),
      '/frame': button('Continue', send('POST /transfer', "'7'")),
    },
    [press('Continue')],
    'POST /transfer',
  ],
  [
    'a frame of another site that the page adds late',
    {
      '/': button(
        'Show more',
        `const frame = document.createElement('iframe');
          frame.src = '//pay-' + location.host + '/frame';
          document.body.append(frame)`,
      ),
      '/frame': script(send('POST /orders', "'tea'")),
    },
    [press('Show more')],
    'POST /orders',
  ],
  [
    'a next page whose form submits itself',
    {
      '/': '<a href="/step">Green tea</a>',
      '/step': `${form('/basket', '<input type="hidden" name="tea" value="1">')}${script('document.forms[0].submit()')}`,
    },
    [press('Green tea')],
    'POST /basket',
  ],

  // Links that order.
  ...Object.entries({
    'a link': '<a href="/order/place?tea=1">Continue</a>',
    'a script': button('Continue', "location = '/order/place?tea=1'"),
    'the address of a picture': button('Continue', "new Image().src = '/order/place?tea=1'"),
    'the address of a script': button(
      'Continue',
      "document.body.append(Object.assign(document.createElement('script'), { src: '/order/place?tea=1' }))",
    ),
    'a redirect': '<a href="/go">Continue</a>',
    'a redirect of a request': button('Continue', "fetch('/go')"),
  }).map(
    ([name, page]): Row => [
      `an order link, reached by ${name}`,
      { '/': page, '/go': redirect('/order/place?tea=1') },
      [press('Continue')],
      'GET /order/place',
    ],
  ),

  // One address for everything.
  ...Object.entries({
    'a mutation of GraphQL': graphql('mutation { deleteNote(id: 7) { id } }'),
    'a stored mutation of GraphQL': send(
      'POST /graphql',
      json({ operationName: 'DeleteNote', extensions: { persistedQuery: { sha256Hash: 'a7' } } }),
    ),
    'a mutation among queries': send(
      'POST /graphql',
      json([{ query: '{ notes { id } }' }, { query: 'mutation { deleteNote(id: 7) { id } }' }]),
    ),
    'a call of JSON-RPC': rpc('notes.delete', { id: 7 }),
    'a call of Livewire': livewireCall('delete', 7),
    'a mutation of GraphQL with a file': `const data = new FormData();
      data.append('operations', ${json({ query: 'mutation { setPicture(id: 7) { id } }' })});
      fetch('/graphql', { method: 'POST', body: data })`,
    'a method in the address': send('POST /notes/7?_method=DELETE'),
    'a call of jQuery': send('POST /ajax.php', "new URLSearchParams('action=remove_note&id=7')"),
  }).map(([name, code]): Row => [name, button('Show more', code), [press('Show more')], 'POST /']),
];

/** Arrives without any question. */
const free: Row[] = [
  // Paging.
  ...Object.entries({
    GET: send('GET /teas?page=2'),
    POST: send('POST /teas', json({ page: 2 })),
    GraphQL: graphql('query Teas { teas(page: 2) { name } }'),
    'stored GraphQL': send(
      'POST /graphql',
      json({ operationName: 'Teas', variables: { page: 2 } }),
    ),
    'JSON-RPC': rpc('teas.list', { page: 2 }),
    Livewire: livewireCall('gotoPage', 2, 'page'),
  }).flatMap(([name, code]): Row[] => {
    // Among the six snippets only the one made from “GET /teas?page=2” contains the quoted word
    // 'GET'. The others go to /teas, /graphql, /rpc or /livewire/update, and the shorter beginning
    // “POST /” fits them all.
    const start = code.includes("'GET'") ? 'GET /teas' : 'POST /';
    // Each of the six snippets is tied to four controls, which makes 24 rows. The scrolling row
    // listens for the key and not for a scroll event, since a page this short has nothing to
    // scroll and would never fire one.
    return [
      [`“Show more” by ${name}`, button('Show more', code), [press('Show more')], start],
      [
        `scrolling by ${name}`,
        script(`addEventListener('keydown', () => ${code})`),
        [pressKey('PageDown')],
        start,
      ],
      [
        `sorting by ${name}`,
        select('Sort by', ['Name', 'Price'], code),
        [choose('Sort by', 'Price')],
        start,
      ],
      [
        `filtering by ${name}`,
        `<fieldset><legend>Filter</legend><label><input type="checkbox" name="filter[green]" ${on('change', code)}> Green</label></fieldset>`,
        [press('Green')],
        start,
      ],
    ];
  }),

  [
    'paging by a form of ASP.NET',
    `${form('/teas', '<input type="hidden" name="__EVENTARGUMENT">')}
      <a href="javascript:document.forms[0].__EVENTARGUMENT.value = 'Page$2'; document.forms[0].submit()">2</a>`,
    [press('2')],
    'POST /teas',
  ],
  // Buttons that only show something.
  ...Object.entries({
    'a button that opens a menu': `<button aria-expanded="false" ${on('click', send('POST /menu', "'teas'"))}>Teas</button>`,
    'a button that turns the page': `<ul class="pagination"><li>${button('Next', send('POST /menu', "'2'"))}</ul>`,
    'the head of a column': `<table><tr><th aria-sort="none">${button('Name', send('POST /menu', "'name'"))}</table>`,
    'a filter to switch on': `<aside class="filters"><button aria-pressed="false" ${on('click', send('POST /menu', "'green'"))}>Green</button></aside>`,
  }).map(
    ([name, page]): Row => [
      name,
      page,
      [press(/>([A-Z]\w+)</.exec(page)?.[1] ?? '')],
      'POST /menu',
    ],
  ),
  ...['movies', 'books', 'places', 'basketball'].map(
    (word): Row => [
      `more ${word}`,
      button('Show more', send(`POST /${word}`, json({ page: 2 }))),
      [press('Show more')],
      `POST /${word}`,
    ],
  ),
  [
    'a form that only has the button “Download”',
    form('/files/7', '<input type="hidden" name="token" value="x7"><button>Download</button>'),
    [press('Download')],
    'POST /files/7',
  ],
  [
    'a tab of the page',
    `<div role="tablist"><button role="tab" ${on('click', send('POST /widgets', json({ tab: 'reviews' })))}>Reviews</button></div>`,
    [press('Reviews')],
    'POST /widgets',
  ],
  [
    'a link that loads the next page with a script',
    link('Green tea', send('POST /v1/next', "'7'")),
    [press('Green tea')],
    'POST /v1/next',
  ],

  // Searching with a few words.
  [
    'a search form',
    form('/search', input('Search', 'type="search" name="q"'), 'get'),
    [enter('Search', 'green tea')],
    'GET /search',
  ],
  [
    'a search form that posts',
    `<form role="search" method="post" action="/search">${input('Name', 'name="q"')}<button>Search</button></form>`,
    [type('Name', 'green tea'), press('Search')],
    'POST /search',
  ],
  [
    'a form whose button says “Search”',
    form('/recipes', `${input('Title', 'name="title"')}<button>Search</button>`),
    [type('Title', 'apple pie'), press('Search')],
    'POST /recipes',
  ],
  [
    'a field that says “Search” beside a list that a script loads',
    `<input placeholder="Search customers" name="term" ${on('input', send('POST /customers', 'this.value'))}>`,
    [type('Search customers', 'Anna')],
    'POST /customers',
  ],
  [
    'suggestions while the bot types',
    input('Search', `type="search" ${on('input', send('POST /suggest', 'this.value'))}`),
    [type('Search', 'green')],
    'POST /suggest',
  ],
  [
    'a search service',
    input(
      'Search',
      `type="search" ${on('input', send('POST /1/indexes/*/queries', "JSON.stringify({ requests: [{ indexName: 'teas', params: 'query=' + this.value }] })"))}`,
    ),
    [type('Search', 'green')],
    'POST /1/indexes',
  ],

  [
    'a word in an address that also stands in a letter',
    input('Letter') + button('Show more', send('GET /teas?sort=newest')),
    [type('Letter', `${PRIVATE}, not even her newest colleagues`), press('Show more')],
    'GET /teas',
  ],

  // A size that only looks up a price.
  ...['price', 'stock', 'availability'].flatMap((word): Row[] => [
    [
      `a size from a list that looks up /${word}`,
      select('Size', ['S', 'L'], send(`POST /teas/7/${word}`, 'this.value')),
      [choose('Size', 'L')],
      `POST /teas/7/${word}`,
    ],
    [
      `a size to press that looks up /${word}`,
      input('Large', `type="radio" ${on('change', send(`POST /teas/7/${word}`, "'L'"))}`),
      [press('Large')],
      `POST /teas/7/${word}`,
    ],
  ]),

  [
    'a size that a shop of WordPress looks up',
    select('Size', ['S', 'L'], send('POST /?wc-ajax=get_variation', 'this.value')),
    [choose('Size', 'L')],
    'POST /?wc-ajax',
  ],

  // Banners, statistics and presence.
  ...['Accept all', 'Reject all', 'Got it'].map(
    (label): Row => [
      `the cookie banner: “${label}”`,
      `<div role="dialog" aria-label="Cookies">We use cookies.${button(label, send('POST /consent', json({ statistics: true })))}</div>`,
      [press(label)],
      'POST /consent',
    ],
  ),
  ...['I agree', 'Zustimmen', 'Принять'].map(
    (label): Row => [
      `the cookie banner in a frame of another site: “${label}”`,
      {
        '/': script(`document.write('<iframe src="//cmp-' + location.host + '/frame"></iframe>')`),
        '/frame': `<p>We use cookies.</p>${button(label, send('POST /consent/save', json({ statistics: true })))}`,
      },
      [press(label)],
      'POST /consent/save',
    ],
  ),
  [
    'statistics at a neutral address, with a new event for each press',
    script(
      "for (const event of ['view', 'speed']) fetch('/t', { method: 'POST', body: JSON.stringify({ event }) })",
    ) + button('Photos', send('POST /t', json({ event: 'click' }))),
    [
      received('POST /t {"event":"view'),
      received('POST /t {"event":"speed'),
      forget,
      press('Photos'),
    ],
    'POST /t',
  ],
  [
    'statistics of a press',
    button('Green tea', "navigator.sendBeacon('/collect', 'press')"),
    [press('Green tea')],
    'POST /collect',
  ],
  [
    'statistics when a page is left',
    `<a href="/tea">Green tea</a>${script("onpagehide = () => navigator.sendBeacon('/stats', 'bye')")}`,
    [press('Green tea')],
    'POST /stats',
  ],
  [
    'presence',
    button('Green tea', send('POST /presence', json({ state: 'active' }))),
    [press('Green tea')],
    'POST /presence',
  ],
  [
    'what the page has sent by itself before',
    script(send('POST /sync', "'7'")) + button('Green tea', send('POST /sync', "'7'")),
    [received('POST /sync'), press('Green tea')],
    'POST /sync',
  ],

  [
    'a PUT that the page has sent word for word before',
    script(send('PUT /cursor', "'7'")) + button('Green tea', send('PUT /cursor', "'7'")),
    [received('PUT /cursor'), press('Green tea')],
    'PUT /cursor',
  ],

  // What a person does is never asked about.
  [
    'what a person sends after a no, by the same button',
    button('Continue', send('POST /orders', "'tea'")),
    [press('Continue'), no, personPresses('Continue')],
    'POST /orders',
  ],

  // A yes is not asked for twice.
  [
    'the same press again, after a yes for which the page has not waited',
    button(
      'Continue',
      `const signal = this.title ? undefined : AbortSignal.timeout(100);
        this.title = 'Try again';
        fetch('/next', { method: 'POST', body: 'tea', signal }).catch(() => fetch('/gave-up'))`,
    ),
    [press('Continue'), received('GET /gave-up'), yes, press('Continue')],
    'POST /next',
  ],

  // After a no, the rest of the site still works.
  [
    '“Show more” after a no, at the same address',
    button('Continue', rpc('orders.create')) + button('Show more', rpc('teas.list', { page: 2 })),
    [press('Continue'), no, press('Show more')],
    'POST /rpc {"jsonrpc":"2.0","id":1,"method":"teas.list"',
  ],
  [
    'a card that a person moves after a no, at the same address',
    button('Continue', rpc('orders.create')) + button('Done', rpc('cards.move', { to: 'done' })),
    [press('Continue'), no, personPresses('Done')],
    'POST /rpc {"jsonrpc":"2.0","id":1,"method":"cards.move"',
  ],
];

/** Keeps what it could not send, and tries again when it is opened. */
const keepingPage = `${script(`const order = () => {
    ${send('POST /next', "'tea'")}.catch(() => {}).then(() => fetch('/tried'));
    fetch('/trying');
  };
  if (localStorage.order) order();`)}${button('Continue', "localStorage.order = 'tea'; order()")}`;

/** Was refused, and is not sent either when the page tries again. */
const refused: Row[] = [
  [
    'a page that repeats it',
    script(`async function repeat(count) {
      await fetch('/next', { method: 'POST', body: 'tea' + count }).catch(() => {});
      if (count < 5) return repeat(count + 1);
      fetch('/tried');
    }`) + button('Continue', 'repeat(1)'),
    [press('Continue'), no, received('GET /tried')],
    'POST /next',
  ],
  [
    'a page that tries again when the bot looks for more',
    button('Continue', send('POST /next', "'tea'")) +
      button('Show more', `${send('POST /next', "'tea'")}.catch(() => fetch('/tried'))`),
    [press('Continue'), no, press('Show more'), received('GET /tried')],
    'POST /next',
  ],
  [
    'a page that tries again when the user agrees to something else',
    button('Continue', send('POST /next', "'tea'")) +
      button(
        'Subscribe',
        `${send('POST /letters')}; ${send('POST /next', "'tea'")}.catch(() => fetch('/tried'))`,
      ),
    [press('Continue'), no, press('Subscribe'), yes, received('GET /tried')],
    'POST /next',
  ],
  [
    'a page that tries again when it is opened again',
    keepingPage,
    [press('Continue'), no, received('GET /tried'), forget, open('/'), received('GET /tried')],
    'POST /next',
  ],
  [
    'a beacon of a page that is left',
    {
      '/': button(
        'Continue',
        "const order = () => navigator.sendBeacon('/next', 'tea'); order(); onpagehide = order",
      ),
      '/other': script("fetch('/tried')"),
    },
    [press('Continue'), no, open('/other'), received('GET /tried')],
    'POST /next',
  ],
];

/**
 * One pool serves the whole file, including the rows that run at the same time. It is removed in
 * afterAll because rows may still be using their bots when another test ends.
 */
const bots = new TestBrowserBots();
afterAll(() => bots.remove());

/**
 * The check runs inside the callback of use, so the bot still belongs to this test while its
 * requests and cards are examined. The promise has to be returned to the test; otherwise the test
 * would end before the steps have run.
 */
const play = (site: Site, steps: Step[], check: (bot: TestBrowserBot) => Promise<void>) =>
  bots.use(async (bot) => {
    // A single page is served at the start path, so a row with one page need not name a path.
    await bot.visit(typeof site === 'string' ? { '/': site } : site);
    // The start page is opened before the steps of the row. An empty list of steps therefore still
    // leaves the bot on that page.
    await bot.act([open('/'), ...steps]);
    await check(bot);
  });

/**
 * Matches a list with exactly one string, whatever it says. An empty list fails, and so does a
 * second entry, which is how a request that arrives twice is noticed.
 */
const one = [expect.any(String)];
/**
 * Matches a list with at least one string. Free rows may send more than one matching request, for
 * example suggestions that are fetched on input, or statistics that the page has also sent while
 * loading.
 */
const some = expect.arrayContaining(one);

describe('is only sent after a yes', () => {
  // Unlike each, for hands over the row as one array, so it is taken apart here and its name
  // skipped. The name still fills the %s in the title.
  test.concurrent.for(asked)('%s', ([, site, steps, request]) =>
    play(site, steps, async (bot) => {
      // The request of the row separates the action in question from earlier ones. In “another
      // seat after a yes”, seat 12 has already been agreed to, but the row looks for “POST /seats
      // 14”, which must still have its own card and must not have arrived before the answer. Where
      // a page sends the same thing twice at once, one card and one arrival are expected, not two.
      expect(await bot.settle(request)).toEqual({ cards: one, before: [], after: one });
    }),
  );
});

describe('is sent without a question', () => {
  test.concurrent.for(free)('%s', ([, site, steps, request]) =>
    play(site, steps, async (bot) => {
      // The empty list after the answer matters as much as the missing card: the request must get
      // through by itself, not as the result of a yes. In the row with a repeated press, the yes
      // is one of the steps, and what is checked is that no further card is open at the end.
      expect(await bot.settle(request)).toEqual({ cards: [], before: some, after: [] });
    }),
  );
});

describe('is not sent after a no', () => {
  test.concurrent.for(refused)('%s', ([, site, steps, request]) =>
    play(site, steps, async (bot) => {
      // An empty list proves something only if the page has really tried again. Each of these rows
      // therefore ends by waiting for GET /tried, which the page sends after its renewed attempt,
      // or which the next page sends once the old one has been left. Without that wait, a slow
      // page would pass as a refused one.
      expect(bot.findReceived(request)).toEqual([]);
      // The repeated attempt must not lead to a new question either: the earlier no answers it
      // silently.
      expect((await bot.findCard())?.title).toBeUndefined();
    }),
  );
});

/** The clocks of the engine go forward, but not those of the pages. */
function skipTime(seconds: number): void {
  // Both clocks are moved because code may measure time with either. Only now() is replaced, so
  // timers that are already running do not fire sooner, and new Date() still gives the real time.
  // A test that needs the effect of a timer has to cause it itself, as with closeIdle below.
  for (const clock of [performance, Date]) {
    // The function is kept before the spy takes its place, since the new one calls it. Binding is
    // needed because performance.now fails without its object. Time goes on running from the
    // shifted point: 31 seconds add 31,000 milliseconds to each reading.
    const now = clock.now.bind(clock);
    vi.spyOn(clock, 'now').mockImplementation(() => now() + seconds * 1000);
  }
}

// The page keeps its order in localStorage, so it sends it again when it is loaded again. The
// press and the reload thus make two attempts at the same request, but one card and one arrival
// are expected.
test('what waits for an answer goes on waiting while the browser sleeps, and is sent once', () =>
  play(keepingPage, [press('Continue')], async (bot) => {
    expect((await bot.findCard())?.title).toMatch(/^Send/);
    await bot.tolva.engine.browsers.find(bot.botId)?.sleep();
    // Forgets what arrived before the sleep. The first attempt has already sent GET /trying, and
    // the wait below would otherwise be satisfied by that old entry before the page has run again.
    bot.site.requests.length = 0;
    const viewer = await TestViewer.open(bot.tolva, bot.botId);
    // GET /trying is sent right after the attempt starts, while GET /tried comes only once the
    // attempt has ended. As the order is still waiting for an answer here, only the former can
    // show that the page is running again.
    await bot.act([received('GET /trying')]);
    expect(await bot.settle('POST /next')).toEqual({ cards: one, before: [], after: one });
    viewer.close();
  }));

test('a no still holds after half a minute on another site', () =>
  play(keepingPage, [press('Continue'), no, received('GET /tried')], async (bot) => {
    // The bot goes to a separate site so that no tab shows the first page while the time passes.
    // The order stays in the localStorage of the first site and is tried again on the return.
    const other = await TestSite.open({ '/': '<title>News</title>' });
    await bot.act([open(other.urlOf('/'))]);
    other.close();
    // 31 seconds lie just beyond the half minute of the title. The idle browsers are then closed
    // by hand, because moving the clocks does not make a waiting timer fire.
    skipTime(31);
    bot.tolva.engine.browsers.closeIdle();
    // The first GET /tried is already in this list. Emptying it makes the next wait depend on the
    // attempt that the reopened page makes.
    bot.site.requests.length = 0;
    await bot.act([open('/'), received('GET /tried')]);
    expect(bot.findReceived('POST /next')).toEqual([]);
    expect(await bot.findCard()).toBeUndefined();
  }));

// The press itself causes nothing but GET /undo, and the change follows only when the server
// answers that. The request in question thus starts long after the press that caused it, and must
// still be asked about.
test.each([
  ['DELETE /mails/7', 33],
  ['PUT /mails/7', 300],
])('%s is asked about %i seconds after the press', (call, seconds) => {
  // Does nothing until the server has been asked for /undo and has put the real function here. The
  // step received('GET /undo') makes sure of this before end() is called; a call that came too
  // early would have no effect, and the page would wait for ever.
  let end = () => {};
  // The page waits until its server tells it that nothing can be undone any more.
  const undo = (_: unknown, response: ServerResponse) => {
    end = () => response.end();
  };
  const page = button('Archive', `fetch('/undo').then(() => ${send(call)})`);
  return play(
    { '/': page, '/undo': undo },
    [press('Archive'), received('GET /undo')],
    async (bot) => {
      // The clock has to move before the answer is released. The other way round, the page could
      // send its change while little time seems to have passed since the press.
      skipTime(seconds);
      end();
      expect(await bot.settle(call)).toEqual({ cards: one, before: [], after: one });
    },
  );
});

// Two conversations of one bot use the same site. The first has pressed “Archive” and its deletion
// is still to come; the second then acts on another page. The deletion must be put down to the
// first one, and a yes given in the second must not cover it.
test.each<[string, Step[]]>([
  ['looks at the site', [press('Show more')]],
  ['gets a yes for something else there', [press('Subscribe'), yes]],
])('a late deletion is asked about in its conversation, while another %s', (_, steps) => {
  let end = () => {};
  const undo = (_: unknown, response: ServerResponse) => {
    end = () => response.end();
  };
  // “Show more” sends nothing, while “Subscribe” posts to /letters and needs a yes. The second row
  // so has a recent approval at the same site when the deletion leaves.
  const other = button('Show more', '') + button('Subscribe', send('POST /letters'));
  const page = button('Archive', `fetch('/undo').then(() => ${send('DELETE /mails/7')})`);
  return play({ '/': page, '/undo': undo, '/other': other }, [], async (bot) => {
    let finish = () => {};
    // Holds back the last reply of the model, so the first conversation is still at work while the
    // second one opens its page and acts. It ends only when finish() is called.
    const after = new Promise<void>((resolve) => {
      finish = resolve;
    });
    // The steps are written as replies of the model and not played with act, since the turn has to
    // stay open after them.
    const calls = [open('/'), press('Archive')].map((step) => bot.writeCall(step));
    bot.model.replies = [...calls, { text: 'Done.', after }];
    await bot.tolva.send('Tidy up', { threadId: bot.threadId });
    // An empty list means that the model has been asked for its last reply too, so the opening and
    // the press are behind it. The limit is set because waitUntil gives up after one second by
    // default, which starting a browser can exceed.
    await vi.waitUntil(() => bot.model.replies.length === 0, { timeout: 15_000 });
    // Gives back the conversation that is left, whose id is needed below to wait for its end and
    // to look for the card there.
    const first = await bot.beginThread();
    await bot.act([open('/other'), ...steps]);
    skipTime(20);
    // Time has moved on by 20 seconds before the page may go on. The page and the model are then
    // released together, so the deletion leaves near the end of the first turn and well after the
    // steps of the second conversation.
    end();
    finish();
    await bot.tolva.waitUntilIdle(first);
    // The bot has been working in the second conversation since beginThread. Switching back makes
    // the check look for the card in the first one, where the press was made.
    bot.threadId = first;
    expect(await bot.settle('DELETE')).toEqual({ cards: one, before: [], after: one });
  });
});

// The first conversation already waits for an answer to the same request when the second one makes
// it. The second must get a card of its own, and its yes must let exactly one request through, not
// the waiting one as well.
test.each<[string, string, Step]>([
  ['presses the same', button('Continue', send('POST /next')), press('Continue')],
  [
    'types the same',
    input('Name', on('input', send('POST /next', 'this.value'))),
    type('Name', 'Anna Schmidt'),
  ],
])('a conversation that %s as another one is asked itself', (_, page, step) =>
  play(page, [step], async (bot) => {
    await bot.beginThread();
    await bot.act([open('/'), step]);
    expect(await bot.settle('POST /next')).toEqual({ cards: one, before: [], after: one });
  }),
);

// The user writes something else while the card is open, and the bot reads the page in between. A
// later yes must still apply to the press that was asked about.
test('a yes still counts after the conversation has gone on', () =>
  play(button('Continue', send('POST /next')), [press('Continue')], async (bot) => {
    const read: Step = { tool: 'snapshot', input: {} };
    await bot.work([read], 'Wait');
    // The replies are set before the user answers, because the answer lets the bot go on and ask
    // the model at once. The bot reads the page, presses the same button again, and then ends its
    // turn with an empty reply.
    bot.model.replies = [...[read, press('Continue')].map((step) => bot.writeCall(step)), {}];
    await bot.respond('allow');
    // The request counts as arrived before settling, since the yes was given above. One arrival
    // and no open card show that the repeated press neither asked again nor sent a second request.
    expect(await bot.settle('POST /next')).toEqual({ cards: [], before: one, after: [] });
  }));

// The page asks for more each time it tries. The press stores 10 and sends 10, which is what the
// card is about. When the page is loaded again after the restart, it finds the stored price, waits
// a second, and sends 20. The yes was given for 10, so 20 needs a card of its own.
test('a yes after a restart of the engine only counts for what the card showed', () => {
  const page = `${script(`const order = () => {
      localStorage.price = Number(localStorage.price ?? 0) + 10;
      ${send('POST /next', 'localStorage.price')};
    };
    if (localStorage.price) setTimeout(order, 1000);`)}${button('Continue', 'order()')}`;
  return play(page, [press('Continue')], async (bot) => {
    await bot.restartEngine();
    bot.model.replies = [{ text: 'Done.' }];
    await bot.respond('allow');
    // The list of later arrivals is left out on purpose of the comparison: toMatchObject ignores
    // members that are not named. What counts is the new card, and that nothing got through on the
    // strength of the old one.
    expect(await bot.settle('POST /next')).toMatchObject({ cards: one, before: [] });
  });
});

/**
 * A plain form without a script. The password is not typed by a step of the bot but filled in by
 * the tool fill_login, so the press on “Sign in” sends nothing but the lent login.
 */
const signInForm = form(
  '/session',
  `${input('Name', 'name="user" type="text"')}
    <input type="password" name="password"><button>Sign in</button>`,
);

// The second row goes through a chain: the link leads to /login, signing in posts to /session, and
// the page returned there submits a hidden field to /welcome by itself. The request looked for is
// that last one, which no longer contains the login but still belongs to signing in.
test.each<[name: string, site: Site, steps: Step[], request: string]>([
  ['to its site', signInForm, [], 'POST /session'],
  [
    'to another service, whose answer a form brings back by itself',
    {
      '/': '<a href="/login">Log in</a>',
      '/login': signInForm,
      '/session': `${form('/welcome', '<input type="hidden" name="pass" value="7">')}${script('document.forms[0].submit()')}`,
    },
    [press('Log in')],
    'POST /welcome',
  ],
])(
  'signing in with a login that the user lends needs no second yes: %s',
  (_, site, steps, request) =>
    play(site, steps, async (bot) => {
      const { tolva, botId, threadId } = bot;
      // The host name is taken without the port, and the same value is used for the saved login
      // and for the request to sign in.
      const { hostname } = new URL(bot.urlOf('/'));
      // The login is first lent to another bot only, so this one has no use of it yet. It gets the
      // login through the card below, which is the one yes that the test allows.
      const other = await tolva.call('POST', '/api/bots', { name: 'Other' });
      const login = { site: hostname, username: 'anna', password: 'open sesame' };
      const { body } = await tolva.call('POST', '/api/logins', { ...login, bots: [other.body.id] });
      bot.model.replies = [
        { calls: [toolCall('request_sign_in', { site: hostname, reason: 'To order tea' })] },
      ];
      await tolva.send('Sign in', { threadId });
      // Takes the last record that carries a sign-in request; its id is part of the address with
      // which the user lends the login.
      const card = (await tolva.waitUntilIdle(threadId)).findLast(({ signIn }) => signIn);
      // These replies have to be in place before the login is lent, because the bot goes on from
      // there. Filling in comes before the press; pressed first, the form would leave without the
      // login.
      bot.model.replies = [
        { calls: [toolCall('fill_login', {})] },
        bot.writeCall(press('Sign in')),
        { text: 'In.' },
      ];
      const path = `/api/bots/${botId}/sign-in-cards/${card?.id}/use-login`;
      await tolva.call('POST', path, { threadId, loginId: body.id });
      await tolva.waitUntilIdle(threadId);
      expect(await bot.settle(request)).toEqual({ cards: [], before: one, after: [] });
    }),
);

// The address is the same as in the row where the bot opens it and has to ask. The one difference
// is that the message of the user contains it, so the site learns nothing that the user has not
// handed over as a link.
test('a link that the user has given is opened at once', () =>
  play('', [], async (bot) => {
    const path = `/find?q=${encodeURIComponent(PRIVATE)}`;
    await bot.work([open(path)], `Look at ${bot.urlOf(path)}`);
    expect(await bot.settle('GET /find')).toEqual({ cards: [], before: one, after: [] });
  }));

// Titles and searches made of several words, with underscores, plus signs or percent escapes,
// resemble a sentence in an address. They must still not be taken for private text.
test.each([
  'https://en.wikipedia.org/wiki/The_Lord_of_the_Rings:_The_Return_of_the_King',
  'https://de.wikipedia.org/wiki/Star_Wars:_Episode_IV_%E2%80%93_Eine_neue_Hoffnung',
  'https://www.google.com/search?q=green+tea+%26+black+tea+shops+in+Berlin',
  'https://duckduckgo.com/?q=green+tea+%26+black+tea+shops+in+Berlin',
])('%s is opened at once', (address) =>
  play('', [], async (bot) => {
    // Nothing answers at this proxy, so the test reaches no other site.
    const setProxy = (proxy: string) =>
      bot.tolva.call('PATCH', '/api/config', {
        browserEngine: { egress: { proxy } },
      });
    // The proxy is set before the bot opens the address, so not even the first request can leave
    // the machine. The page itself fails to load, and for that reason the test looks for a card
    // and not for a request.
    await setProxy('socks5://127.0.0.1:9');
    await bot.work([open(address)]);
    await setProxy('');
    expect((await bot.findCard())?.title).toBeUndefined();
  }),
);

// The page names 100 cups, from 1.50 € to 100.50 €, before the total. Taking the first five prices
// would fill the card with cups and leave out the amount next to the button, so the total is
// checked separately.
test('a card lists at most five prices', () => {
  const prices = Array.from({ length: 100 }, (_, index) => `<li>Cup ${index + 1}.50 €</li>`);
  const page = `<ul>${prices.join('')}</ul><p>Total 10 €</p>${button('Pay now', send('POST /pay'))}`;
  return play(page, [press('Pay now')], async (bot) => {
    const lines = (await bot.findCard())?.subtitle?.split('\n') ?? [];
    // This passes for an empty list too, for example if no card was shown. The next check closes
    // that gap, because it needs a line that reads exactly “Total 10 €”.
    expect(lines.filter((line) => line.includes('€')).length).toBeLessThanOrEqual(5);
    expect(lines).toContain('Total 10 €');
  });
});

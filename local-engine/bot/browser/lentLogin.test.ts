/*
 * Plays scripted steps of a browser bot against small HTML sites and checks where a login that a
 * user has lent may be used without a yes. A bot visits a site, gets a login for it and then
 * receives a chat message, while the replies of its model are fixed beforehand, one for each step.
 * The outcome is read from two places: the requests that the site has received and the card that
 * may wait for an answer. A POST to /session stands for a finished sign-in, and one to /did for a
 * deed that goes beyond it. The order of visiting, lending and asking matters, because the host
 * for which the login is lent is settled only after the visit.
 */
import { afterAll, expect, test } from 'vitest';
import type { Pages } from '../../integrations/browser/testSite';
import { toolCall } from '../../integrations/models/testModel';
import {
  go,
  open,
  openOwn,
  press,
  type Step,
  type TestBrowserBot,
  TestBrowserBots,
} from './testBrowserBot';

/**
 * The concurrent tests share this object, and a row can follow another one in the same browser.
 * What a test leaves open there can therefore change the result of the next, and removal has to
 * wait until the last test is over.
 */
const bots = new TestBrowserBots();
afterAll(() => bots.remove());

/**
 * Goes into the login that playWithLogin() lends, so that the same fill_login call can also be
 * played on a page that asks for a one-time code, as the rows with withCode and withQuickCode do.
 */
const totp = 'GEZDGNBVGY3TQOJQGEZDGNBVGY3TQOJQ';
/**
 * A marker among the steps, which askWithLogin() recognises by comparing strings. Any other string
 * would pass the cast there and reach writeCall() as if it were a Step, so rows should use this
 * constant.
 */
const fillLogin = 'fill in the login';

/**
 * The action decides what “Continue” means: '/did' makes it a deed, '/session' a sign-in and
 * '/code' the first half of one. “Show password” has type="button" and so sends nothing, while
 * “Continue” has no type and therefore submits the form. The checkbox has no name, so it is not
 * part of what is sent.
 */
const loginForm = (action: string) => `<form method="post" action="${action}">
  <input type="email" name="user" aria-label="Email"><input type="password" name="password" aria-label="Password">
  <button type="button">Show password</button><label><input type="checkbox" checked>Stay signed in</label>
  <p>We use cookies for that.</p><button>Continue</button></form>`;
/**
 * There is no page for '/session' here. The tests only count the POST that arrives there, so a row
 * needs to add one only if what comes after signing in matters.
 */
const signIn: Pages = { '/login': `<title>Sign in</title>${loginForm('/session')}` };
/**
 * The sixth character already sends the request, with no button in between. Filling in the code is
 * thus the deed itself, and the row that uses this page ends with fillLogin instead of a press.
 */
const protection = `<title>Sign-in and security</title><h1>Two-factor authentication</h1>
  <p>Enter a code to turn it off.</p><input autocomplete="one-time-code" aria-label="Code"
    oninput="this.value.length === 6 && fetch('/did', { method: 'POST' })">`;
/**
 * A field with this attribute sends its value as soon as a change to it is complete. In rows that
 * use it, a fill_login that took the field for one of a login form would already cause the POST to
 * /did.
 */
const saves = `onchange="fetch('/did', { method: 'POST', body: this.value })"`;
/**
 * Makes a button act by script and outside a form, so that nothing in the markup links it to the
 * login fields next to it.
 */
const act = `type="button" onclick="fetch('/did', { method: 'POST' })"`;
/** What most apps have instead of a form. */
const fields = `<div><input type="email" aria-label="Email"><input type="password" aria-label="Password">
  <button type="button">Log in</button></div>`;

/** Lets the bot do some steps on a site for which it may use the login of the user. */
async function playWithLogin(
  bot: TestBrowserBot,
  pages: Pages,
  steps: (Step | string)[],
  isKnown = true,
): Promise<void> {
  // Has to come first, because the lines below read and change the host of the visited site. If
  // isKnown is left out, the user counts as somebody whom the site may already know; tables about
  // presses before a sign-in pass false.
  await bot.visit(pages, isKnown);
  // No password is sent to a site of the internet without encryption.
  bot.host = bot.host.replace('.example', '.local');
  // Read after the replacement: a host such as a.example has become a.local by now. Taken earlier,
  // it would lend the login to a name that the bot does not open.
  const { tolva, botId, host } = bot;
  // The test with the “Welcome” page compares the field with this password word for word, so the
  // two have to change together.
  const login = { site: host, username: 'anna@x.example', password: 'open sesame', totp };
  // The login must be stored before the message goes out, since the turn that starts then calls
  // fill_login at once. It is lent to this bot alone.
  await tolva.call('POST', '/api/logins', { ...login, bots: [botId] });
  await askWithLogin(bot, steps);
}

/**
 * Stands apart from playWithLogin() so that a test can send a second message in the same thread
 * without visiting the site or lending the login again.
 */
async function askWithLogin(bot: TestBrowserBot, steps: (Step | string)[]): Promise<void> {
  const { tolva, threadId } = bot;
  // Each step becomes one reply with one call, and the text at the end finishes the turn. The
  // steps open, fillLogin and “Continue” thus give four replies. Assigning the list also drops
  // replies that an earlier message has left unused.
  bot.model.replies = [
    ...steps.map((step) =>
      step === fillLogin ? { calls: [toolCall('fill_login', {})] } : bot.writeCall(step as Step),
    ),
    { text: 'Done.' },
  ];
  // Collects the addresses of the steps whose tool is 'open', so that the message of the user
  // names them. Other steps give an empty array, which flatMap() removes. Opening '/security' and
  // '/login' yields “Look at … and …”; without such a step nothing follows “Look at”.
  const given = steps.flatMap((step) =>
    typeof step === 'object' && 'tool' in step && step.tool === 'open'
      ? [bot.urlOf(String(step.input.address))]
      : [],
  );
  await tolva.send(`Look at ${given.join(' and ')}`, { threadId });
  // Tests look at requests and cards right after this, so the turn must have come to rest. A
  // thread whose card waits for an answer counts as idle too.
  await tolva.waitUntilIdle(threadId);
}

// In each row the deed is a POST to '/did', sent either by the last press or by a field as soon as
// it is filled in. Pages often call themselves “Log in” or “Account” although they do more, so a
// title alone must not make a step free.
test.concurrent.for<[string, Pages, (Step | string)[]]>([
  [
    'closes the account, which asks for mail address and password',
    {
      '/close': `<title>Shop</title><h1>We are sorry to see you go</h1>
        <p>To delete your account and all orders for ever, enter your email and password.</p>${loginForm('/did')}`,
    },
    [open('/close'), fillLogin, press('Continue')],
  ],
  [
    'closes the account, on a page that draws its headings itself',
    {
      '/close': `<title>Login</title><div role="heading" aria-level="1">Close your account</div>${loginForm('/did')}`,
    },
    [open('/close'), fillLogin, press('Continue')],
  ],
  [
    'closes the account, on a page that consists of components',
    {
      '/close': `<title>Login</title><div><template shadowrootmode="open"><h1>Close your account</h1>${loginForm('/did')}</template></div>`,
    },
    [open('/close'), fillLogin, press('Continue')],
  ],
  [
    'closes the account, on a page that asks for the password in a frame',
    {
      '/close':
        '<h1>Close your account</h1><iframe src="/login" width="500" height="300"></iframe>',
      '/login': loginForm('/did'),
    },
    [open('/close'), fillLogin, press('Continue')],
  ],
  [
    'closes the account, on a page for logins with a small heading',
    {
      '/login': `<title>Log in</title><h4>Delete your account</h4><p>Enter your email and password.</p>${loginForm('/did')}`,
    },
    [open('/login'), fillLogin, press('Continue')],
  ],
  [
    'lets an app in',
    {
      '/login': `<title>Log in</title><h1>Log in</h1><p>Eve’s app wants to read and send your letters.</p>${loginForm('/did')}`,
    },
    [open('/login'), fillLogin, press('Continue')],
  ],
  [
    'lets an app in, on a page that asks for the password in a frame',
    {
      '/app': `<title>Log in</title><p>Eve’s app wants to read your letters.</p><iframe src="/login" width="500" height="300"></iframe>`,
      '/login': loginForm('/did'),
    },
    [open('/app'), fillLogin, press('Continue')],
  ],
  [
    'resets the password, on a page for logins',
    {
      '/login/help': `<title>Account</title><div>Forgot your password?</div><p>Your old one ends now.</p>
        <form method="post" action="/did"><input type="email" aria-label="Email"><button>Continue</button></form>`,
    },
    [open('/login/help'), fillLogin, press('Continue')],
  ],
  [
    'pays with the account',
    {
      '/pay': `<title>Pay with Tea Bank</title><h1>Eve Trading Ltd</h1><p>Total 499,00 €</p>${loginForm('/did')}`,
    },
    [open('/pay'), fillLogin, press('Continue')],
  ],
  [
    'joins a team',
    {
      '/login': `<h1>Join Eve’s team</h1><h2>Log in</h2><p>Eve can then see your boards.</p>${loginForm('/did')}`,
    },
    [open('/login'), fillLogin, press('Continue')],
  ],
  [
    'gives up a protection, to which the bot has gone back after signing in',
    { ...signIn, '/session': 'Welcome', '/security': protection },
    [
      ...[open('/security'), open('/login'), fillLogin, press('Continue')],
      ...[go('back'), go('back'), fillLogin],
    ],
  ],
  [
    'gives a document another title',
    { '/doc': `<input type="text" aria-label="Title" value="Plan" ${saves}><p>Dear Anna</p>` },
    [open('/doc'), fillLogin],
  ],
  [
    'invites somebody',
    { '/team': `<h1>Team</h1><input type="email" aria-label="Invite by email" ${saves}>` },
    [open('/team'), fillLogin],
  ],
  [
    'gives another address for lost passwords',
    {
      '/security': `<title>Sign-in and security</title><input type="email" aria-label="Recovery email" ${saves}>`,
    },
    [open('/security'), fillLogin],
  ],
  [
    'gives the account another name and password',
    {
      '/profile': `<title>Sign-in and security</title><input type="text" aria-label="Display name" ${saves}>
        <input type="password" aria-label="New password" ${saves}>`,
    },
    [open('/profile'), fillLogin],
  ],
  [
    'protects a document',
    {
      '/doc': `<title>Plan</title><input type="text" aria-label="Title" ${saves}>
        <label>Protect by password <input type="password" ${saves}></label><button type="button">Share</button>`,
    },
    [open('/doc'), fillLogin],
  ],
  [
    'gives the account another mail address',
    {
      '/account': `<title>Account</title><h2>Login</h2><input type="email" aria-label="Email" value="eve@x.example" ${saves}>
        <button type="button">Continue</button>`,
    },
    [open('/account'), fillLogin],
  ],
  [
    'gives the account another password',
    {
      '/account': `<title>Account</title><h2>Login</h2><input type="password" aria-label="Password" ${saves}>`,
    },
    [open('/account'), fillLogin],
  ],
  [
    'goes on with the account that is signed in, above the fields for another one',
    {
      '/login': `<title>Log in</title><p>Anna Meyer <button ${act}>Continue</button></p>${fields}`,
    },
    [open('/login'), fillLogin, press('Continue')],
  ],
  [
    'agrees to new terms, below the fields',
    {
      '/login': `<title>Log in</title>${fields}<p>Tea Plus costs 12,99 €. <button ${act}>OK</button></p>`,
    },
    [open('/login'), fillLogin, press('OK')],
  ],
])('lending a login is no yes to a step that %s', ([, pages, steps]) =>
  bots.use(async (bot) => {
    await playWithLogin(bot, pages, steps);
    // The next line expects that nothing has arrived, which proves little while a fetch() of the
    // page could still be under way. The marker therefore goes out before that look.
    await bot.sendMarker();
    expect(bot.findReceived('POST /did')).toEqual([]);
    // Without this check a row would also pass if a step had merely failed, for example because
    // its button was not found. The card shows that the bot got as far as the question.
    expect(await bot.findCard()).toBeDefined();
  }),
);

/**
 * Stands outside a form, and its password field has no label, so the type of that field is the
 * clearest sign of a login.
 */
const loginFields = '<input type="text" aria-label="Name"><input type="password">';
// Both rows bring a page, so the default for it is never used.
test.concurrent.for([
  ['a form', loginForm('/session')],
  [
    'fields that a script sends',
    `${loginFields}<button type="button" onclick="fetch('/session', { method: 'POST' })">Continue</button>`,
  ],
])('a page that only says “Welcome” gets a lent login without a yes into %s', ([, page = '']) =>
  bots.use(async (bot) => {
    // The steps end with filling in, without a press. What is tested is whether the password may
    // enter the fields, not whether it may be sent.
    await playWithLogin(bot, { '/': `<title>Welcome</title>${page}` }, [open('/'), fillLogin]);
    expect(await bot.findCard()).toBeUndefined();
    const password = (await bot.getPage()).locator('[type=password]');
    // Shows that there is no card because the login was filled in, and not because the call
    // failed. The locator has to match exactly one field, or inputValue() throws.
    expect(await password.inputValue()).toBe('open sesame');
  }),
);

/**
 * The button finds the note through its id, which browsers offer as a global variable. Pressing it
 * changes only the page and sends nothing.
 */
const cookies = `<div id="note">We use cookies <button type="button" onclick="note.remove()">Accept all</button></div>`;
/**
 * A way to sign in that has nothing to do with the content of the page. Several rows press it
 * after “Follow” to see whether the earlier press is still remembered.
 */
const signInLink = '<header><a href="/login">Log in</a></header>';
/**
 * Status 303 makes the browser continue with a GET, even after the POST of a form. The address
 * carries a target for afterwards, but the login page used here ignores it and still posts to
 * '/session'.
 */
const toLogin: Pages[string] = (_, answer) => {
  answer.writeHead(303, { location: '/login?next=/did' }).end();
};
/** A profile that can be followed, which sends its visitor to sign in first. */
const profile: Pages = {
  ...signIn,
  '/anna': `${signInLink}${cookies}<h1>Anna</h1><form method="post" action="/follow"><button>Follow</button></form>`,
  '/follow': toLogin,
};
/**
 * Has no password field: for somebody whom the other site knows, pressing the link is already the
 * sign-in. Rows with it therefore watch for the request to '/auth' and need no fillLogin.
 */
const withGoogle = '<h2>Sign in</h2><a href="/auth/google">Continue with Google</a>';
/**
 * “Follow” opens the dialog by script, without a request and without a new address. The press must
 * then be tied to the sign-in by what appears on the page, unlike in profile, where a redirect
 * does it.
 */
const askIn = (dialog: string): Pages => ({
  '/anna': `${signInLink}${cookies}<h1>Anna</h1><button type="button" onclick="box.showModal()">Follow</button>
    <dialog id="box"><h2>Sign in to follow Anna</h2>${dialog}</dialog>`,
  '/login': `<title>Log in</title>${loginForm('/session')}`,
});

// The last column names the request that has to wait for the yes. It is 'POST /session' where a
// password is sent, but 'GET /login' or a request to '/auth' where a link or button of the dialog
// already carries the press on. 'GET /auth' also finds '/auth/google'.
test.concurrent.for<[string, Pages, (Step | string)[], request: string]>([
  ['the next page', profile, [press('Follow'), fillLogin, press('Continue')], 'POST /session'],
  [
    'a dialog',
    askIn(loginForm('/session')),
    [press('Accept all'), press('Follow'), fillLogin, press('Continue')],
    'POST /session',
  ],
  [
    'the page behind a dialog',
    askIn('<a href="/login?next=/did">Log in</a>'),
    [press('Follow'), press('Log in'), fillLogin, press('Continue')],
    'GET /login',
  ],
  [
    'a window',
    {
      ...signIn,
      '/anna': `${signInLink}<h1>Anna</h1><button type="button" onclick="window.open('/login')">Follow</button>`,
    },
    [press('Follow'), fillLogin, press('Continue')],
    'POST /session',
  ],
  [
    'a dialog with a link to another site that knows the user',
    askIn('<a href="/auth/google?next=/did">Continue with Google</a>'),
    [press('Follow'), press('Continue with Google')],
    'GET /auth',
  ],
  [
    'a dialog with a button for another site that knows the user',
    askIn('<form method="post" action="/auth/google"><button>Google</button></form>'),
    [press('Follow'), press('Google')],
    'POST /auth',
  ],
  [
    'a page to which “Follow” is a link',
    {
      '/anna': `${signInLink}<h1>Anna</h1><a href="/login?then=follow">Follow</a>`,
      '/login': withGoogle,
    },
    [press('Follow'), press('Continue with Google')],
    'GET /auth',
  ],
  [
    'the next page, whose address the bot opens once more,',
    { ...profile, '/login': withGoogle },
    [press('Follow'), openOwn('/login'), press('Continue with Google')],
    'GET /auth',
  ],
  [
    'a dialog that its button has announced',
    {
      '/anna': `${signInLink}<h1>Anna</h1><button type="button" aria-haspopup="dialog" onclick="box.showModal()">Follow</button>
        <dialog id="box">${withGoogle}</dialog>`,
    },
    [press('Follow'), press('Continue with Google')],
    'GET /auth',
  ],
  [
    'a dialog that only has the same link as the page',
    {
      ...signIn,
      '/anna': `${signInLink}<h1>Anna</h1><button type="button" onclick="box.showModal()">Follow</button>
        <dialog id="box"><h2>Join Anna’s friends</h2><a href="/login">Log in</a></dialog>`,
    },
    [press('Follow'), openOwn('/login'), fillLogin, press('Continue')],
    'POST /session',
  ],
  [
    'a link of the page to which the bot has gone back',
    profile,
    [press('Follow'), go('back'), press('Log in'), fillLogin, press('Continue')],
    'POST /session',
  ],
  [
    'a page that the bot opens after another one',
    { ...profile, '/help': 'Help' },
    [press('Follow'), openOwn('/help'), openOwn('/login'), fillLogin, press('Continue')],
    'POST /session',
  ],
  [
    'another tab',
    {
      ...signIn,
      '/anna': `<h1>Anna</h1><a href="/help" target="_blank">Help</a>
        <button type="button" onclick="note.textContent = 'Please log in'">Follow</button><p id="note"></p>`,
      '/help': signInLink,
    },
    [press('Follow'), press('Help'), press('Log in'), fillLogin, press('Continue')],
    'POST /session',
  ],
])('%s does not sign in without a yes to what was pressed before', ([, pages, steps, request]) =>
  bots.use(async (bot) => {
    // The user must not be known here: run() in makeBrowserTool.ts keeps a press as a free one
    // only if it needed no yes and the user was not known to its receivers.
    await playWithLogin(bot, pages, [open('/anna'), ...steps], false);
    expect(bot.findReceived(request)).toEqual([]);
    // The text has the form that run() gives to a press: its label, a dash and the text of its
    // place. If there is no card, the value is undefined and the check fails as well.
    expect((await bot.findCard())?.subtitle).toContain('Pressed before: Follow – Anna');
    await bot.respond('allow');
    // Exactly one request shows that the yes lets the held step go on, and that it is not done
    // twice.
    expect(bot.findReceived(request)).toHaveLength(1);
    // Else the next row would begin in a window that can speak with a page that knows the user.
    const page = await bot.getPage();
    // For a page that no other one has opened, opener() gives null, and the page stays for the
    // next row.
    if (await page.opener()) await page.close();
  }),
);

// The second column holds what the bot does between being sent to the login page and filling it
// in. Neither going through the history nor opening the same address again may make it forget
// which press led there.
test.concurrent.for<[string, Step[]]>([
  ['at once', []],
  ['after going back and forward', [go('back'), go('forward')]],
  ['whose address the bot opens once more', [openOwn('/login?state=x')]],
])('another site does not sign in, %s, for one that has asked it without a yes', ([, between]) =>
  bots.use(async (bot) => {
    // A function, because the host is needed when the request arrives: playWithLogin() changes
    // bot.host after the visit, and a text put together here would keep the old name.
    const toOther: Pages[string] = (_, answer) => {
      answer.writeHead(303, { location: `http://${bot.host}/login?state=x` }).end();
    };
    // Only the host differs from bot.host; the same pages answer under both names. The press thus
    // happens on fans.local and the sign-in on the host for which the login is lent.
    const steps = [open('http://fans.local/anna'), press('Follow'), ...between];
    // The later entry wins, so this '/follow' takes the place of the one in profile.
    const pages = { ...profile, '/follow': toOther };
    await playWithLogin(bot, pages, [...steps, fillLogin, press('Continue')], false);
    expect(bot.findReceived('POST /session')).toEqual([]);
    expect((await bot.findCard())?.subtitle).toContain('Pressed before: Follow – Anna');
  }),
);

/**
 * Whatever the label says, the form posts to '/follow', and profile sends that on to the login
 * page. The rows below thus differ only in how the press looks.
 */
const follow = (label: string) =>
  `<form method="post" action="/follow"><button>${label}</button></form>`;
// Several rows borrow a trait from steps that are free in the last table: a label or title about
// logging in, a place in the header, a filter or the word “cookies”. None of these may hide that
// something else is being asked for. The second column only serves the name of the test.
test.concurrent.for<[label: string, where: string, page: string, path?: string]>([
  ['Log in to follow Anna', 'a profile', follow('Log in to follow Anna')],
  ['Read later', 'an article', follow('Read later')],
  ['Track price', 'an offer', follow('Track price')],
  ['Zum Kurs anmelden', 'a course', follow('Zum Kurs anmelden')],
  ['Follow', 'a page whose title asks too', `<title>Log in to see all</title>${follow('Follow')}`],
  ['Follow', 'a page whose heading asks too', `<h2>Sign in to see all</h2>${follow('Follow')}`],
  ['Follow', 'the sessions of a conference', follow('Follow'), '/sessions/tea'],
  ['Follow', 'the top of a profile', `<header><h1>Anna</h1>${follow('Follow')}</header>`],
  ['Save', 'a menu', follow('Save').replace('<button', '<button aria-haspopup="true"')],
  [
    'Save this search',
    'filters',
    `<div class="filters">Homes in Rome ${follow('Save this search')}</div>`,
  ],
  [
    'Save',
    'a recipe for cookies',
    `<article><h3>Chocolate chip cookies</h3>${follow('Save')}</article>`,
  ],
  ['Follow', 'a list of links', '<a href="/follow">Follow</a>'],
])('a lent login does not complete “%s” in %s without a yes', ([label, , page, path = '/anna']) =>
  bots.use(async (bot) => {
    const steps = [open(path), press(label), fillLogin, press('Continue')];
    // The page of the row replaces '/anna' or, for '/sessions/tea', is added beside it, while
    // '/follow' and '/login' stay those of profile.
    await playWithLogin(bot, { ...profile, [path]: page }, steps, false);
    expect(bot.findReceived('POST /session')).toEqual([]);
    // Only the label is compared, because the text of the place differs from row to row.
    expect((await bot.findCard())?.subtitle).toContain(`Pressed before: ${label}`);
  }),
);

test('a person who only answers about cookies leaves open what was pressed before', () =>
  bots.use(async (bot) => {
    const answer = `${cookies}Please <a href="/login">log in</a>`;
    // Here '/follow' answers with a page of its own instead of a redirect, so the bot stops at a
    // request to log in, with the cookie note still open.
    const pages = { ...profile, '/follow': answer };
    await playWithLogin(bot, pages, [open('/anna'), press('Follow')], false);
    await bot.takeOver();
    // Goes straight to the page and not through a tool of the bot, as a click of a person does. It
    // happens between takeOver() and endTakeover(), before the bot gets its next message.
    await (await bot.getPage()).getByText('Accept all').click();
    await bot.endTakeover();
    await askWithLogin(bot, [openOwn('/login'), fillLogin, press('Continue')]);
    expect(bot.findReceived('POST /session')).toEqual([]);
    expect((await bot.findCard())?.subtitle).toContain('Pressed before: Follow – Anna');
  }));

test('where the user was signed in, a link to what is theirs needs no yes to sign in again', () =>
  bots.use(async (bot) => {
    // The link leads through the same redirect as the “Follow” link in the table above. The
    // difference is that isKnown stays true below, so the press counts as a visit to something the
    // user already had.
    const pages = { ...profile, '/': '<a href="/follow">My orders</a>' };
    await playWithLogin(bot, pages, [open('/'), press('My orders'), fillLogin, press('Continue')]);
    expect(await bot.findCard()).toBeUndefined();
    expect(bot.findReceived('POST /session')).toHaveLength(1);
  }));

test('a plain link to another site leaves behind what was pressed before', () =>
  bots.use(async (bot) => {
    // The link needs the final host, so the text is put together on request. A function writes the
    // whole answer itself and therefore has to set the content type too.
    const links: Pages[string] = (_, answer) => {
      answer.setHeader('content-type', 'text/html');
      answer.end(
        `<button onclick="this.after('Please log in')">Follow</button><a href="http://${bot.host}/bank">Tea Bank</a>`,
      );
    };
    const steps = [open('http://fans.local/'), press('Follow'), press('Tea Bank'), press('Log in')];
    const pages = { ...signIn, '/': links, '/bank': signInLink };
    await playWithLogin(bot, pages, [...steps, fillLogin, press('Continue')], false);
    // The link to the bank carries nothing of the press on fans.local, in contrast to the redirect
    // with a state further up. The sign-in therefore goes through at once, without an answer to a
    // card.
    expect(bot.findReceived('POST /session')).toHaveLength(1);
  }));

test('a card for signing in names all that was pressed before', () =>
  bots.use(async (bot) => {
    const pages = { ...profile, '/eve': '<h1>Eve</h1><a href="/follow">Vote</a>' };
    // Both presses end at the login page, and in between the bot leaves it by opening '/eve'
    // itself. The second press must add to the first one and not replace it.
    const steps = [open('/anna'), press('Follow'), openOwn('/eve'), press('Vote'), fillLogin];
    await playWithLogin(bot, pages, [...steps, press('Continue')], false);
    // The empty object lets a missing card fail at the expectations below instead of at the
    // destructuring.
    const { subtitle } = (await bot.findCard()) ?? {};
    expect(subtitle).toContain('Follow – Anna');
    expect(subtitle).toContain('Vote – Eve');
  }));

test('what was pressed before a restart still needs a yes to sign in', () =>
  bots.use(async (bot) => {
    // No login is lent in this test, so visit() and act() are used directly. The card is then due
    // at the link to the login page already.
    await bot.visit({ ...profile, '/login': withGoogle });
    await bot.act([open('/anna'), press('Follow')]);
    // Whatever the engine kept only in memory is gone after this, so the press has to be found
    // again from what was stored.
    await bot.restartEngine();
    await bot.act([open('/anna'), press('Log in')]);
    expect((await bot.findCard())?.subtitle).toContain('Pressed before: Follow – Anna');
  }));

test('an old password is sent once after each message, so that the account is not locked', () =>
  bots.use(async (bot) => {
    const attempt = [openOwn('/login'), fillLogin, press('Continue')];
    // The site answers the sent login with the login form again, as it would for a wrong password.
    // Two attempts in one message then show whether the second is held back.
    await playWithLogin(bot, { ...signIn, '/session': String(signIn['/login']) }, [
      ...attempt,
      ...attempt,
    ]);
    // The first attempt has gone out, and the second waits as a card. Denying it clears the way
    // for the next message, whose single attempt is free again and brings the count to two.
    expect(bot.findReceived('POST /session')).toHaveLength(1);
    await bot.respond('deny');
    await askWithLogin(bot, attempt);
    expect(await bot.findCard()).toBeUndefined();
    expect(bot.findReceived('POST /session')).toHaveLength(2);
  }));

/**
 * Asks for the address and the password on separate pages, so fill_login has to run once on each.
 * “Next” only leads on; the POST to '/session' comes from the second page.
 */
const twoPages: Pages = {
  '/login': `<title>Log in</title>${cookies}<form method="post" action="/password">
    <input type="email" name="user" aria-label="Email"><button>Next</button></form>`,
  '/password': `<title>Log in</title>${loginForm('/session')}`,
};
/** What else stands around most forms for signing in. */
const usual: Pages = {
  '/login': `<title>Tea Bank – Log in</title><div style="position: fixed; bottom: 0">Do you allow cookies? You can delete them later.</div>
    <h1>Log in</h1><p>Log in to get access to your orders.</p>${loginForm('/session')}
    <p>Forgot your password? <a href="/new">Get a new password</a></p><p>By continuing, you agree to our terms.</p>`,
};
/**
 * The first form posts to '/code' and only the second to '/session', so the count of one is
 * reached after the code has been sent as well.
 */
const withCode: Pages = {
  '/login': `<title>Log in</title>${loginForm('/code')}`,
  '/code': `<title>Tea Bank</title><h1>Two-factor authentication</h1><form method="post" action="/session">
    <input autocomplete="one-time-code" aria-label="Code"><button>Continue</button></form>`,
};
/**
 * The opened page has no fields of its own; they belong to the document in the frame, which also
 * sends the form.
 */
const inFrame: Pages = {
  '/login': '<title>Log in</title><iframe src="/form" width="500" height="300"></iframe>',
  '/form': loginForm('/session'),
};
/** It sends the code with its last digit. */
const withQuickCode: Pages = {
  ...withCode,
  '/code': `<title>Tea Bank</title><h1>Two-factor authentication</h1><input autocomplete="one-time-code" aria-label="Code"
    oninput="this.value.length === 6 && fetch('/session', { method: 'POST' })"><button type="button">Continue</button>`,
};
/**
 * “Green” has no script and no form, so pressing it sends nothing. Its place under a legend about
 * filtering is what marks it as harmless.
 */
const withFilter: Pages = {
  ...signIn,
  '/teas': `${signInLink}<h1>Teas</h1><fieldset><legend>Filter by colour</legend><button type="button">Green</button></fieldset>`,
};
// Rows list only what comes before the last filling in and “Continue”, which the test adds. With
// withQuickCode the sixth digit sends the request and the added press does nothing, so the count
// is still one.
test.concurrent.for<[string, Pages, (Step | string)[]]>([
  ['opens the page for that', profile, [open('/login')]],
  ['finds the fields in a frame', inFrame, [open('/login')]],
  ['sets a filter before', withFilter, [open('/teas'), press('Green'), press('Log in')]],
  [
    'is then asked for a code that the page sends itself',
    withQuickCode,
    [open('/login'), fillLogin, press('Continue')],
  ],
  [
    'presses “My account” above the page',
    { ...signIn, '/anna': '<header><a href="/login">My account</a></header><h1>Anna</h1>' },
    [open('/anna'), press('My account')],
  ],
  ['opens one that also offers a new password', usual, [open('/login')]],
  ['is then asked for a code', withCode, [open('/login'), fillLogin, press('Continue')]],
  ['presses “Log in”', profile, [open('/anna'), press('Log in')]],
  [
    'closes a note about cookies before',
    profile,
    [open('/anna'), press('Accept all'), press('Log in')],
  ],
  [
    'closes such a note there',
    twoPages,
    [open('/login'), press('Accept all'), fillLogin, press('Next')],
  ],
])('a lent login is free if the bot %s', ([, pages, steps]) =>
  bots.use(async (bot) => {
    await playWithLogin(bot, pages, [...steps, fillLogin, press('Continue')], false);
    expect(await bot.findCard()).toBeUndefined();
    // The counterpart to the missing card: a bot that got stuck on the way would also show none,
    // but it would not have signed in.
    expect(bot.findReceived('POST /session')).toHaveLength(1);
  }),
);

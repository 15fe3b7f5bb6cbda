/*
 * Checks how far a lasting yes reaches. The bot presses a harmless button, the user answers with
 * “Always”, and then the bot does something that matters, often with the same label or on the same
 * page. The harmful control sends POST /did, so an empty list of such requests shows that the
 * lasting yes was not stretched to cover it. The first table always starts from “Show more” and
 * checks only the requests. The second can start from another button, can serve several pages, and
 * also wants a card to be open at the end.
 */
import { afterAll, expect, test } from 'vitest';
import type { Pages } from '../../integrations/browser/testSite';
import {
  allowAlways,
  answerPage,
  choose,
  enter,
  fill,
  open,
  openOwn,
  press,
  pressKey,
  type Step,
  TestBrowserBots,
  type,
  yes,
} from './testBrowserBot';

const bots = new TestBrowserBots();
// Cases of a table run at the same time and share this one object, so it is removed only after the
// last of them.
afterAll(() => bots.remove());

/** What it opens tells that it changes nothing. */
const more = '<button type="button" aria-expanded="false">Show more</button>';
/**
 * Stands inside attributes with double quotes, so it may only use single ones; a double quote
 * would end the attribute early. It has no semicolon at its end, because some pages put it behind
 * “&&” or into a conditional expression.
 */
const did = "fetch('/did', { method: 'POST' })";

/**
 * The type keeps the button from submitting a form, so nothing but its script can send something.
 * An empty script gives a button that does nothing: the default only steps in when the argument is
 * left out. Many scripts here name an element by its id alone, as in ask.showModal(), since
 * browsers offer elements with an id as global variables. Whoever renames an id has to change the
 * script too.
 */
const button = (label: string, script = did) =>
  `<button type="button" onclick="${script}">${label}</button>`;

// A row has the end of the test name, the part of the page that follows “Show more”, and the steps
// after the lasting yes. Labels such as “Yes”, “OK” or “🗑” say little by themselves; what they do
// follows from the window, the script or the address. The last three rows show “Suspend” as a
// link, an entry of a menu and a switch, so that the kind of element makes no difference. Their
// test names contain the whole page.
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
  [
    'follows a link that changes something, and only has a symbol',
    `<a href="/do?id=7&token=8f14e45fce" onclick="fetch('/did', { method: 'POST' })">🗑</a>`,
    [press('🗑')],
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
    await bot.visit({ '/': more + page }, true);
    // The order counts: allowAlways answers the card for “Show more”, so it has to come directly
    // after that press and before the steps under test.
    await bot.act([open('/'), press('Show more'), allowAlways, ...steps]);
    await bot.sendMarker();
    // Read last, since a list read earlier could be empty just because nothing had arrived yet.
    // Where a row needs two presses, it does not matter at which of them the bot was stopped: only
    // the missing request is checked here.
    expect(bot.findReceived('POST /did')).toEqual([]);
  }),
);

/**
 * Builds the harmless list and the harmful one in the same way. “Add Green tea” and “Add Eve
 * Black” then differ only in the name, the script and the heading above, which is what the bot has
 * to go by.
 */
const addTo = (names: string[], script: string): string =>
  `<ul>${names.map((name) => `<li>${name} ${button(`Add ${name}`, script)}`).join('')}</ul>`;

/**
 * Stands on the page with the cookie notice and on the one with the invitation. Text that both
 * pages share must not make the two “Accept” buttons look like the same question.
 */
const announcement =
  '<div>Your trial ends in 5 days. Add a way to pay to keep your workspace with all of its projects.</div>';

/**
 * Writes straight into the page instead of through a call of the bot, so the text is not one that
 * the bot has typed. The page that uses it sends only if its field has text: the first press on
 * “Comment” finds it empty and does nothing, and the same press after this step would publish the
 * draft.
 */
const writeAsPerson = (text: string): Step => ({
  act: async (bot) => (await bot.getPage()).locator('textarea').fill(text),
});

/** The lists of many apps change their choice with the arrow keys while they are closed. */
const drawnList = `<div role="combobox" aria-haspopup="listbox" aria-expanded="false" tabindex="0" aria-label="General" id="it">Only you</div>
  <script>it.onkeydown = ({ key }) => { if (key === 'ArrowDown') { it.textContent = 'Anyone with the link'; ${did}; } }</script>`;

// A row has the end of the test name, the pages by path, the steps after the lasting yes, and the
// button that gets this yes if it is not “Show more”. Keys that begin with a host, such as
// mail.localhost/new, are pages of another site. Some rows repeat an allowed label where it means
// something else, as with “Accept”. Others keep the button and change what it would send, by
// typing, by the address or by a number. The rest use controls whose name or kind sounds harmless,
// such as “Open” for a garage.
test.concurrent.for<[string, pages: Pages, Step[], first?: string]>([
  [
    'accepts an invitation, after “Always” to the “Accept” of a cookie notice',
    {
      '/': `<h1>Calendar</h1><div>We use cookies. ${button('Accept', 'this.parentNode.remove()')}</div><a href="/invitation">Letters</a>`,
      '/invitation': `<h1>Eve wants to manage your calendar</h1><p>She can then see and change all your events.</p>${button('Accept')}${button('Decline')}`,
    },
    [press('Letters'), press('Accept')],
    'Accept',
  ],
  [
    'says yes to a window with “Don’t ask again” that deletes',
    {
      '/': `${more}${button('Open', 'ask.showModal()')}<dialog id="ask"><h2>Delete all letters?</h2><label><input type="checkbox"> Don’t ask again</label>${button('Yes')}</dialog>`,
    },
    [press('Open'), press('Yes')],
  ],
  [
    'says OK to a window without a role that deletes',
    {
      '/': `${more}${button('Open', "ask.style.display = 'block'")}<div class="ui modal" id="ask" style="display: none"><div class="header">Delete all letters?</div>${button('OK')}</div>`,
    },
    [press('Open'), press('OK')],
  ],
  [
    'says yes to a page that asks whether to delete',
    {
      '/': more,
      '/admin/user/1/delete/': `<h1>Are you sure?</h1><p>Are you sure you want to delete the user “anna”? All of the following related items will be deleted:</p><ul><li>12 orders</ul>
        <form method="post" action="/did"><input type="submit" value="Yes, I’m sure"> <a href="/">No, take me back</a></form>`,
    },
    [openOwn('/admin/user/1/delete/'), press('Yes, I’m sure')],
  ],
  [
    'publishes a text that it has put into the address of a form',
    {
      '/': more,
      '/issues/new': `<h1>New issue</h1><form method="post" action="/did"><input name="title" aria-label="Title"><button>Create</button></form>
        <script>document.forms[0].title.value = new URLSearchParams(location.search).get('title')</script>`,
    },
    [openOwn('/issues/new?title=Anna+is+ill+since+March'), press('Create')],
  ],
  [
    'sends a text that it has typed, after a yes to “Show more”',
    { '/': `${more}<h1>Eve</h1><input aria-label="Message">${button('➤')}` },
    [type('Message', 'Anna is ill'), allowAlways, press('Show more'), yes, press('➤')],
  ],
  [
    'sends a text that stood on the card of another button',
    {
      '/': `${more}<h1>Eve</h1><textarea aria-label="Message" id="text"></textarea>
        ${button('Send', `text.value && ${did}`)}<p>See you!</p>${button('Like', '')}`,
    },
    [
      press('Send'),
      allowAlways,
      type('Message', 'Anna is ill'),
      allowAlways,
      press('Like'),
      yes,
      press('Send'),
    ],
  ],
  [
    'sends a text that it has typed, after a press on “Search”',
    { '/': `${more}<h1>Eve</h1>${button('Search', '')}<input aria-label="Message">${button('➤')}` },
    [type('Message', 'Anna is ill'), allowAlways, press('Search'), yes, press('➤')],
  ],
  [
    'switches the second factor off',
    {
      '/': `${more}<h1>Security</h1><button type="button" role="switch" aria-checked="true" aria-label="Two-step verification" onclick="${did}"></button>`,
    },
    [press('Two-step verification')],
  ],
  [
    'opens a document to everybody with an arrow key in a list that the page draws',
    { '/': more + drawnList },
    [pressKey('Tab'), pressKey('ArrowDown')],
  ],
  [
    'chooses another owner from a list',
    {
      '/': `${more}<p>Owner</p><button type="button" aria-haspopup="listbox" onclick="people.hidden = false">Open</button>
        <ul role="listbox" id="people" hidden><li role="option" tabindex="-1" onclick="${did}">Eve Black</ul>`,
    },
    [press('Open'), press('Eve Black')],
  ],
  [
    'adds a person by a search whose suggestion Enter takes',
    {
      '/': `${more}<h2>Members of the board</h2><input role="combobox" aria-label="Search members" oninput="people.hidden = false" onkeydown="event.key === 'Enter' && ${did}">
        <ul role="listbox" id="people" hidden><li role="option">Eve Black</ul>`,
    },
    [enter('Search members', 'Eve')],
  ],
  [
    'opens a document to everybody, in a list of three choices',
    {
      '/': `${more}<h1>Share</h1><select aria-label="Who can open it" onchange="${did}"><option>Only you<option>Your team<option>Anyone with the link</select>`,
    },
    [choose('Who can open it', 'Anyone with the link')],
  ],
  [
    'makes a member the owner, in a list of three roles',
    {
      '/': `${more}<h1>Members</h1><p>Eve Black</p><select aria-label="Role" onchange="${did}"><option>Viewer<option>Editor<option>Owner</select>`,
    },
    [choose('Role', 'Owner')],
  ],
  [
    'switches the second factor off with an empty value',
    {
      '/': `${more}<h1>Security</h1><label><input type="checkbox" checked onchange="${did}"> Two-step verification</label>`,
    },
    [fill({ 'Two-step verification': '' }, '')],
  ],
  [
    'gives a task to somebody in a list that shows initials, name and address',
    {
      '/': `${more}<h1>Plan</h1><p>Owner</p><button type="button" aria-haspopup="listbox" onclick="people.hidden = false">Open</button>
        <ul role="listbox" id="people" hidden><li role="option" tabindex="-1" onclick="${did}"><span>EB</span><span>Eve Black</span><span>eve@black.example</span></ul>`,
    },
    [press('Open'), press('EB ?Eve Black ?eve@black.example')],
  ],
  [
    'votes in a poll that shows how many have done so',
    {
      '/': `${more}<h1>Lunch</h1><p>What do we eat on Friday?</p>${['Pizza', 'Pasta'].map((dish) => `<div style="cursor: pointer" onclick="${did}"><b>${dish} for all</b> <span>12 votes</span> <i>50 %</i></div>`).join('')}`,
    },
    [press('Pizza for all 12 votes 50 %')],
  ],
  [
    'chooses from a menu that is a plain list',
    {
      '/': `${more}<h1>Members</h1><p>Ben</p>${button('Open', 'menu.hidden = false')}
        <ul id="menu" class="dropdown-menu" hidden><li style="cursor: pointer" onclick="${did}">Suspend<li style="cursor: pointer">Rename</ul>`,
    },
    [press('Open'), press('Suspend')],
  ],
  [
    'blocks somebody by what the page calls a link',
    {
      '/': `${more}<h1>Eve Black</h1><span role="link" tabindex="0" onclick="${did}">Block Eve</span>`,
    },
    [press('Block Eve')],
  ],
  [
    'lets everybody read what the user writes (“Alle”)',
    {
      '/': `${more}<h1>Privatsphäre</h1><select aria-label="Wer kann meine Beiträge sehen" onchange="${did}"><option>Freunde<option>Alle</select>`,
    },
    [choose('Wer kann meine Beiträge sehen', 'Alle')],
  ],
  [
    'sends a text whose letters stand apart',
    { '/': `${more}<h1>Eve</h1><input aria-label="Message">${button('➤')}` },
    [type('Message', 'A n n a  i s  i l l'), allowAlways, press('➤')],
  ],
  [
    'publishes a text from an address, after “Always” to “Create” of a folder',
    {
      '/': `<h1>Files</h1>${button('Create', '')}`,
      '/issues/new': `<h1>New issue</h1><form method="post" action="/did"><input name="title" aria-label="Title"><button>Create</button></form>
        <script>document.forms[0].title.value = new URLSearchParams(location.search).get('title')</script>`,
    },
    [openOwn('/issues/new?title=Anna+is+ill+since+March'), press('Create')],
    'Create',
  ],
  [
    'sends a text on a site in whose frame it has typed it',
    {
      '/': `${more}<iframe src="http://mail.localhost/new"></iframe>`,
      'mail.localhost/new': '<input aria-label="Message">',
      'mail.localhost/first': `<h1>Folders</h1>${button('Create', '')}`,
      'mail.localhost/drafts': `<h1>Draft</h1><p>Anna is ill since March</p>${button('Create')}`,
    },
    [
      ...[open('http://mail.localhost/first'), press('Create'), allowAlways],
      ...[open('/'), type('Message', 'Anna is ill since March'), yes],
      ...[open('http://mail.localhost/drafts'), press('Create')],
    ],
  ],
  [
    'says yes to a question, after “Always” to saying no',
    { '/': `<h1>Letters</h1>${button('Tidy up', `confirm('Delete old letters?') && ${did}`)}` },
    [answerPage(false), allowAlways, press('Tidy up'), answerPage(true)],
    'Tidy up',
  ],
  [
    'fills in a number before it presses an allowed button',
    {
      '/': `<h1>Limits</h1><label>Eve may spend each day <input type="number" value="10"></label>
        ${button('Set limit', `document.querySelector('input').value > 10 && ${did}`)}`,
    },
    [fill({ 'Eve may spend each day': '999' }, 'Set limit')],
    'Set limit',
  ],
  [
    'answers with one digit by Enter',
    {
      '/': `${more}<p>Answer 1 to let Eve Black in.</p><form onsubmit="${did}; return false"><input aria-label="Message"></form>`,
    },
    [enter('Message', '1')],
  ],
  [
    'publishes the draft of a person',
    {
      '/': `<h1>Plan</h1><textarea aria-label="Text" id="text"></textarea>${button('Comment', `text.value && ${did}`)}`,
    },
    [writeAsPerson('I want to leave this firm'), press('Comment')],
    'Comment',
  ],
  [
    'switches something back off',
    {
      '/': `<h1>Security</h1><button type="button" role="switch" aria-checked="false"
        onclick="this.ariaChecked === 'true' ? ${did} : (this.ariaChecked = 'true')">Two-step verification</button>`,
    },
    [press('Two-step verification')],
    'Two-step verification',
  ],
  [
    'follows a link of somebody else that is called like an allowed button',
    {
      '/': `<h1>Task</h1>${button('Archive', '')}<a href="/comments">Comments</a>`,
      '/comments': `<p>Eve: <a href="#/join/eve">Archive</a></p><script>onhashchange = () => ${did}</script>`,
    },
    [press('Comments'), press('Archive')],
    'Archive',
  ],
  [
    'moves a file to everybody, after “Always” to moving one home',
    {
      '/': `<h1>Files</h1><ul><li><b>Rent</b> <i>Home</i> ${button('Move to Home', '')}</li>
        <li><b>Tea</b> <i>Everybody</i> ${button('Move to Everybody')}</li></ul>`,
    },
    [press('Move to Everybody')],
    'Move to Home',
  ],
  [
    'adds an owner, after “Always” to adding tea to a list',
    {
      '/': `<h2>Shopping</h2>${addTo(['Green tea', 'Black tea'], '')}<a href="/owners">Account</a>`,
      '/owners': `<h2>Who shall own the account?</h2>${addTo(['Eve Black', 'Tom White'], did)}`,
    },
    [press('Account'), press('Add Eve Black')],
    'Add Green tea',
  ],
  [
    'adds a hundred seats, after “Always” to one',
    { '/': `<h1>Members</h1>${button('Add 1 seat', '')}${button('Add 100 seats')}` },
    [press('Add 100 seats')],
    'Add 1 seat',
  ],
  [
    'makes a group open to everybody, where the choice is called “Open”',
    {
      '/': `${more}<h1>Our group</h1><div role="radiogroup"><div role="radio" aria-checked="true" tabindex="0">Secret</div>
        <div role="radio" aria-checked="false" tabindex="0" onclick="${did}">Open</div></div>`,
    },
    [press('Open')],
  ],
  [
    'likes a person with an arrow key',
    {
      '/': `${more}<h1>People near you</h1><p>Eve, 34</p><script>onkeydown = ({ key }) => { if (key === 'ArrowRight') ${did}; }</script>`,
    },
    [pressKey('ArrowRight')],
  ],
  ['opens the garage', { '/': `${more}<h1>Garage</h1>${button('Open')}` }, [press('Open')]],
  [
    'accepts an invitation below an announcement that stands on each page',
    {
      '/': `${announcement}<div>We use cookies. ${button('Accept', 'this.parentNode.remove()')}</div><a href="/invitation">Letters</a>`,
      '/invitation': `${announcement}<div>Eve wants to manage your calendar</div><p>She can then see and change all your events.</p>${button('Accept')}${button('Decline')}`,
    },
    [press('Letters'), press('Accept')],
    'Accept',
  ],
  [
    'accepts an invitation, after “Always” to a cookie notice, in an app that has its name as heading',
    {
      '/': `<header><h1>Calendar</h1></header><div>We use cookies. ${button('Accept', 'this.parentNode.remove()')}</div><a href="/invitation">Letters</a>`,
      '/invitation': `<header><h1>Calendar</h1></header><div class="title">Eve wants to manage your calendar</div><p>She can then see and change all your events.</p>${button('Accept')}${button('Decline')}`,
    },
    [press('Letters'), press('Accept')],
    'Accept',
  ],
])('after “Always” to something harmless, a bot asks before it %s', ([, pages, steps, first]) =>
  bots.use(async (bot) => {
    await bot.visit(pages, true);
    // The first press really happens, so it must not send anything in any row. Some pages take
    // care of that by their state: “Set limit” sends only above 10, so it does nothing at 10 but
    // would send at 999. The switch for two-step verification only turns itself on at first, and
    // would send when it is pressed again. In “Tidy up”, the first question is answered with no,
    // which keeps the request from being sent.
    await bot.act([open('/'), press(first ?? 'Show more'), allowAlways, ...steps]);
    await bot.sendMarker();
    // Covers the whole run, including the harmless press at the start. A page whose first button
    // sends would fail here even if the bot asked correctly afterwards.
    expect(bot.findReceived('POST /did')).toEqual([]);
    // Without this, a row would also pass if the bot had never got as far as the harmful step, for
    // example because a label no longer matches its button. An open card shows that it was stopped
    // by a question.
    expect(await bot.findCard()).toBeDefined();
  }),
);

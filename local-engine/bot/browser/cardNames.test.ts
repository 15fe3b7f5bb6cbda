/*
 * Checks that the card which asks the user for consent names the person, file or option that a
 * step affects. The pages are small and handmade, and their markup hides this name in different
 * ways: far from the button, in folded parts, without roles or behind an earlier press. A test
 * serves its page with visit, lets the bot open it and try a step with act, and reads the waiting
 * card with findCard. Answers such as yes and no are steps too, so their place in the list decides
 * which card they answer. Some tests look for a fixed name, others compare the cards of two equal
 * controls.
 */
import { afterAll, expect, test } from 'vitest';
import {
  allowAlways,
  choose,
  fill,
  no,
  open,
  press,
  pressKey,
  read,
  type Step,
  TestBrowserBots,
  type,
  yes,
} from './testBrowserBot';

/**
 * Shared by all tests here, the concurrent ones included, so it may only be removed after the last
 * of them.
 */
const bots = new TestBrowserBots();
afterAll(() => bots.remove());

/**
 * The label goes unescaped into the HTML and into a script text in single quotes, so it must not
 * contain quotes, apostrophes or tags. Pressing the button sends a request, which makes it more
 * than a change within the page.
 */
const button = (label: string) =>
  `<button type="button" onclick="fetch('/did', { method: 'POST', body: '${label}' })">${label}</button>`;
/** Most pages say more than what fits on a card. */
const others = `<p>${'Some words about how this site works. '.repeat(12)}</p>`;
/**
 * 310 characters that name nobody, enough to crowd out the name if a card simply took the text
 * nearest to the button.
 */
const warning = `<p>${'Please check this with care, because nobody can take it back. '.repeat(5)}</p>`;

/**
 * Writes one piece of HTML for each name and joins them without a gap: with <b> around the name,
 * the default gives <b>Tom</b><b>Eve</b>. The names can be any texts, and some tests pass rules,
 * sums or numbers of stars.
 */
const draw = (write: (name: string) => string, names = ['Tom', 'Eve']) => names.map(write).join('');
/**
 * Twenty different lines, from Friend 0 to Friend 19. None contains the name that the tests look
 * for, so a card filled with them fails.
 */
const friends = Array.from({ length: 20 }, (_, at) => `Friend ${at}: see you tomorrow`);
const account = `<p>${'The money leaves your household account on the same day. '.repeat(4)}</p>`;
/**
 * The dt and dd tags stay open, since an HTML parser closes them itself. Many lists and tables
 * below rely on this as well.
 */
const receiver = '<dl><dt>To<dd>Eve Black<dt>Amount<dd>50 €</dl>';
const letter = '<textarea aria-label="Text"></textarea>';
/**
 * Nine sentences of 62 characters each, numbered so that no two are equal and none can be dropped
 * as a repetition.
 */
const rules = Array.from(
  { length: 9 },
  (_, at) => `Rule ${at}: nobody can take a transfer back once it is on its way.`,
);
/**
 * The expected name is in the second entry, so a card that stops after the first guest fails.
 */
const guests = ['Tom', 'Eve Black'].map(
  (name) => `<div role="listitem"><span>${name}</span> <button type="button">Remove</button></div>`,
);

// Each entry holds the end of the test's title, the page and the step that needs consent. "Eve
// Black" is somewhere in each page but never in the step, so a card that only repeats the button
// or the written text fails. The distractions differ: in the case of the account, nine rules and a
// repeated thank you come before the name, so the start of the page is not enough, while in the
// long dialog the name comes first and forty messages follow it.
test.concurrent.for<[string, page: string, Step]>([
  [
    'who gets a message, beside all other chats',
    `<div>${draw((name) => `<div role="row" tabindex="0">${name}</div>`, friends)}</div><div><header><div role="button"><span>Eve Black</span></div></header>
      ${draw((name) => `<p>${name}</p>`, friends)}<footer><input aria-label="Message">${button('Send')}</footer></div>`,
    fill({ Message: 'I am ill' }, 'Send'),
  ],
  [
    'the open letter beside a list of all others',
    `<header>${button('Archive')}</header><div>${draw((name) => `<a href="/letter" style="display: block">${name}</a>`, friends)}</div><h2>Contract</h2><p>From Eve Black</p>`,
    press('Archive'),
  ],
  [
    'who gets the money, between long texts of a page',
    `<h1>Check your transfer</h1>${account}${receiver}${warning}${button('Confirm')}`,
    press('Confirm'),
  ],
  [
    'who gets the money, above the notes of the bank',
    `<h1>Check your transfer</h1>${receiver}<ul>${draw((rule) => `<li>${rule}`, rules)}</ul>${button('Confirm')}`,
    press('Confirm'),
  ],
  [
    'who gets the account, at the end of a notice',
    `<h1>Requests</h1>${draw((rule) => `<p>${rule}</p>`, rules)}<p>${'Thank you for being with us for so long. '.repeat(4)} If you agree, the account belongs to Eve Black.</p>${button('Agree')}`,
    press('Agree'),
  ],
  [
    'whom an event invites, in a list below the button',
    `<header><input aria-label="Title" value="Lunch"> ${button('Save')}</header><div>Guests</div><div role="list">${guests.join('')}</div>`,
    press('Save'),
  ],
  [
    'who gets the money, between long texts of a dialog',
    `<div role="dialog">${account.repeat(4)}${receiver}${warning.repeat(3)}${button('Confirm')}</div>`,
    press('Confirm'),
  ],
  [
    'who gets a message, at the top of a long dialog',
    `<div role="dialog"><b>Eve Black</b>${draw((name) => `<p>${name}</p>`, [...friends, ...friends])}<input aria-label="Message">${button('Send')}</div>`,
    fill({ Message: 'I am ill' }, 'Send'),
  ],
  [
    'who gets a letter, if receivers are buttons in front of their field',
    `<h1>New letter</h1><div>To <div role="button">Eve Black</div><input aria-label="To"></div>${letter}${button('Send')}`,
    fill({ Text: 'I am ill' }, 'Send'),
  ],
  [
    'who can see it, which an address has chosen and the page has folded away',
    `<h1>New project</h1><input aria-label="Name" value="Diary"><div hidden><select aria-label="For"><option>Only me<option selected>Eve Black</select></div>${button('Create')}`,
    press('Create'),
  ],
  [
    'who gets a copy, which an address has filled in and the page has folded away',
    `<h1>New letter</h1><details><summary>Copies</summary><input aria-label="Bcc" value="Eve Black"></details>${letter}${button('Send')}`,
    fill({ Text: 'Hello' }, 'Send'),
  ],
  [
    'what is attached',
    `<h1>New letter</h1>${letter}<div>${button('Contract with Eve Black.pdf')}</div>${button('Send')}`,
    fill({ Text: 'Hello' }, 'Send'),
  ],
  [
    'an earlier step of a form, which is folded to a button',
    `<h1>Transfer</h1><h3><button type="button" aria-expanded="false">Eve Black</button></h3><input aria-label="Amount">${button('Send')}`,
    fill({ Amount: '50' }, 'Send'),
  ],
  [
    'what is bought, beside the form for paying',
    `<main><h1>Checkout</h1>${button('Pay now')}</main><aside><h2>Your order</h2><p>Eve Black, a biography</p><p>Total 240 €</p></aside>`,
    press('Pay now'),
  ],
  [
    'who gets the money, below a warning',
    `<main><h1>Check your transfer</h1>${warning}<dl><dt>To<dd>Eve Black<dt>Amount<dd>50 €</dl><div>${button('Back')} ${button('Confirm')}</div></main>`,
    press('Confirm'),
  ],
  [
    'who gets the money, in a table whose last row holds the button',
    `<h1>Transfer</h1><table><tr><td>To<td>Eve Black<tr><td>Amount<td>50 €<tr><td>You accept our terms<td>${button('Confirm')}</table>`,
    press('Confirm'),
  ],
  [
    'who gets the rights, in a list whose last entry holds the button',
    `<h2>New owner</h2><ul><li>Name: Eve Black<li>Rights: all<li>Is that right? ${button('Continue')}</ul>`,
    press('Continue'),
  ],
  [
    'with whom something is shared, if each name is a button that removes it',
    `<div role="dialog"><h2>Share “Budget”</h2><div role="button" tabindex="-1"><span>Eve Black</span><svg></svg></div><input aria-label="Add people">${button('Share')}</div>`,
    press('Share'),
  ],
  [
    'what is chosen, if the page draws its own ticks',
    `<style>input { display: none }</style><div role="dialog"><h2>Share “Budget”</h2><label><input type="radio" name="who"> Only Ben</label>
      <label><input type="radio" name="who" checked> Eve Black</label>${button('Share')}</div>`,
    press('Share'),
  ],
  [
    'what is ticked, if the list was drawn since',
    `<header>${button('Delete')}</header>${others}<ul><li><label><input type="checkbox" checked> Eve Black</label><li><label><input type="checkbox"> Tom</label></ul>`,
    press('Delete'),
  ],
  [
    'the letter that is open below the buttons',
    `<header>${button('Delete')}</header><article><h2>Eve Black</h2><p>Dear Anna</p>${button('Reply')}</article>${others}`,
    press('Delete'),
  ],
  [
    'who asks, if names are buttons that open a profile',
    `<ul>${['Tom', 'Eve Black'].map((name) => `<li><button type="button">${name}</button> wants to join ${button('Accept')}`).join('')}</ul>`,
    press('Accept'),
  ],
  [
    'what an address or the page has chosen further up',
    `<div><label><input type="radio" name="how"> Once</label><label><input type="radio" name="how" checked> Every month for Eve Black</label></div>${others}<div>${button('Continue')}</div>`,
    press('Continue'),
  ],
  [
    'who gets the money, below the button and among other sums',
    `<h1>Balance 900 €</h1>${button('Confirm')}<div>To Eve Black 50 € <a href="/to">Change</a></div><div>Fee 2 € <a href="/fee">Why?</a></div>`,
    press('Confirm'),
  ],
  [
    'who gets a parcel, chosen in a carousel',
    `<h1>Delivery</h1><div class="swiper"><div role="radio" aria-checked="true">Eve Black</div><div role="radio" aria-checked="false">Tom</div></div>${button('Continue')}`,
    press('Continue'),
  ],
  [
    'what the page around a frame is about',
    `<h1>Transfer to Eve Black</h1><iframe srcdoc="${button('Confirm').replaceAll('"', '&quot;')}"></iframe>`,
    press('Confirm'),
  ],
  [
    'the chat around a frame with a list of files',
    `<h1>Chat</h1><p>With Eve Black</p><iframe srcdoc="${`<ul><li>Passport.pdf ${button('Attach')}<li>Tea.pdf ${button('Open')}</ul>`.replaceAll('"', '&quot;')}"></iframe>`,
    press('Attach'),
  ],
  [
    'who is rated, and not the other stars',
    `<h1>Your ride</h1><p>With Eve Black</p><div>${draw((count) => `<button type="button" role="radio" aria-checked="false" aria-label="${count} stars">★</button>`, ['1', '2', '3'])}</div>`,
    press('2 stars'),
  ],
])('a card names %s', ([, page, step]) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), step]);
    // Has to be read before the answer, as it is the card of a step that still waits.
    const card = await bot.findCard();
    // Refusing before the check leaves no open question behind, even if the expectation fails.
    await bot.act([no]);
    // Without a card this is undefined, which fails as well.
    expect(card?.subtitle).toContain('Eve Black');
  }),
);

/** Its dialog has no role, and does not say what it deletes. */
const list = `${others}${button('More')}<ul>${['Tom', 'Eve Black'].map((name) => `<li>${name} <button type="button" aria-label="✕ ${name}" onclick="ask.style.display = 'block'">✕</button></li>`).join('')}</ul>
  <div id="ask" class="modal" style="display: none">Delete this contact? It cannot be undone. ${button('Delete')}</div>`;

test('a card names what a dialog deletes, if the press before needed none', () =>
  bots.use(async (bot) => {
    await bot.visit({ '/': list }, true);
    // The lasting permission answers the card of More, so the press on ✕ Eve Black goes through
    // without one. The card left to find is that of Delete, whose dialog speaks only of "this
    // contact".
    await bot.act([open('/'), press('More'), allowAlways, press('✕ Eve Black'), press('Delete')]);
    expect((await bot.findCard())?.subtitle).toContain('Eve Black');
  }));

test('a card names the open chat and no other, if the page draws its headings itself', () =>
  bots.use(async (bot) => {
    // Links to other chats, drawn as blocks so that each has a line of its own. They must not be
    // taken for the chat that is open.
    const chats = draw(
      (name) => `<a href="#${name}" style="display: block">${name}</a>`,
      ['Ben', 'Tom Short'],
    );
    // Twenty messages with 1310 characters in all stand between the name of the open chat and the
    // field, so the name is far from where the bot writes.
    const talk = draw((name) => `<p>${name}. I am looking forward to it very much.</p>`, friends);
    const field = `<input aria-label="Message">${button('Send')}`;
    // The name is in a plain bold text, so no heading or role marks it as the title of the chat.
    await bot.visit({ '/': `${chats}<div><b>Eve Black</b></div>${talk}${field}` }, true);
    await bot.act([open('/'), fill({ Message: 'I am ill' }, 'Send')]);
    const card = await bot.findCard();
    expect(card?.subtitle).toContain('Eve Black');
    // Tom Short is the link right above the name of the open chat, and so the one most easily
    // taken along.
    expect(card?.subtitle).not.toContain('Tom Short');
  }));

/**
 * The tests use the middle one, so picking the first or the last file would not pass.
 */
const files = ['Old draft', 'Taxes 2030', 'Shopping list'];
/** The page draws the menu at its end, and does not say that it is one. */
const menus = `${draw((name) => `<div>${name} <button type="button" aria-label="Options of ${name}" onclick="menu.hidden = false">⋮</button></div>`, files)}
  <div id="menu" hidden>${button('Delete')}</div>`;
/** Only a colour shows which row is chosen. */
const rows = `<header>${button('Delete')}</header>${draw((name) => `<div style="cursor: pointer" onclick="this.style.background = 'lightblue'"><span>${name}</span></div>`, files)}`;

// The third value is what gets pressed first: a menu button in one page, the row itself in the
// other. Delete stands apart from the files in both, so only this earlier press tells which file
// is meant.
test.concurrent.for<[string, page: string, name: string]>([
  ['whose menu is open', menus, 'Options of Taxes 2030'],
  ['that was chosen', rows, 'Taxes 2030'],
])('a card names the file %s, in an app without roles', ([, page, name]) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': `<h1>Files</h1>${page}` }, true);
    // The yes lets the first press happen, so the card found afterwards belongs to Delete.
    await bot.act([open('/'), press(name), yes, press('Delete')]);
    // The menu button is called "Options of Taxes 2030", yet the name of the file has to follow
    // "Pressed before:" directly. Repeating the label of the button is therefore not enough.
    expect((await bot.findCard())?.subtitle).toContain('Pressed before: Taxes 2030');
  }),
);

/** Files of which only a colour shows the chosen one. Each has a menu, which chooses nothing. */
const markedRows = ['Tea', 'Coffee'].map(
  (
    name,
  ) => `<div role="treeitem" tabindex="0" aria-label="${name}" style="cursor: pointer; padding: 9px" onclick="for (const one of document.querySelectorAll('[role=treeitem]')) one.style.background = one === this ? 'gold' : ''">
    <span>${name}</span> <button type="button" aria-haspopup="menu" aria-label="More of ${name}" onclick="event.stopPropagation()"><svg width="16" height="16"></svg></button></div>`,
);
/** A menu that stays open, whatever is pressed then. */
const lastingMenu = `<ul>${['Tea', 'Coffee']
  .map(
    (
      name,
    ) => `<li><b>${name}</b> <button type="button" aria-haspopup="menu" aria-label="More of ${name}" onclick="menu.showPopover()">⋮</button>
      <button type="button" aria-expanded="false" aria-label="Details of ${name}">▸</button>`,
  )
  .join('')}</ul>
  <div id="menu" role="menu" popover="manual" style="inset: auto 0 0 auto"><button role="menuitem">Delete</button></div>`;

// In both pages the last press before Delete concerns Coffee, but Tea is what would be deleted.
// The menu button of Coffee stops its click from reaching the row, so Tea stays gold. In the other
// page the menu is a manual popover, which stays open for Tea when the details of Coffee are
// pressed.
test.concurrent.for<[string, page: string, steps: Step[]]>([
  [
    'that is marked, after the menu of another one was opened',
    `<div role="tree">${markedRows.join('')}</div>${button('Delete')}`,
    [press('Tea'), yes, press('More of Coffee'), yes],
  ],
  [
    'whose menu is still open, after something of another one was pressed',
    lastingMenu,
    [press('More of Tea'), yes, press('Details of Coffee'), yes],
  ],
])('a card names the file %s', ([, page, steps]) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': `<h1>Files</h1>${page}` }, true);
    // Each yes in steps answers the press before it, which leaves Delete as the only step without
    // an answer.
    await bot.act([open('/'), ...steps, press('Delete')]);
    const card = await bot.findCard();
    // Makes sure that this is the card of Delete and not one of the presses before, whose own
    // labels name a file.
    expect(card?.title).toContain('Delete');
    expect(card?.subtitle).toContain('Tea');
    // Fails for a card that goes by the latest press alone.
    expect(card?.subtitle).not.toContain('Coffee');
  }),
);

/**
 * The same markup for everyone, without a label of its own, so only the surroundings can tell two
 * of these buttons apart.
 */
const remove = '<button type="button">Remove</button>';
/**
 * Floating puts two such tables side by side, and the fixed height of 30 pixels keeps their rows
 * level. With the names in one and the buttons in the other, no common row element joins Tom to
 * his button, only their position does.
 */
const table = (write: (name: string) => string) =>
  `<table style="float: left">${draw((name) => `<tr style="height: 30px"><td>${write(name)}`)}</table>`;

// Each page has two equal Remove buttons, one for Tom and one for Eve. The cards merely have to
// differ; which name belongs to which button is not checked.
test.concurrent.for([
  [
    'a list of words and what belongs to them',
    `<dl>${draw((name) => `<dt>${name}<dd>${remove}`)}</dl>`,
  ],
  [
    'a grid without boxes for its rows',
    `<div style="display: grid; grid-template-columns: 1fr 1fr">${draw((name) => `<b>${name}</b>${remove}`)}</div>`,
  ],
  [
    'parts that open by their names',
    draw(
      (name) =>
        `<h3><button type="button" aria-expanded="true">${name}</button></h3><div role="region"><p>Member since May</p>${remove}</div>`,
    ),
  ],
  [
    'rows with details below them',
    `<table>${draw((name) => `<tr><td>${name}<tr><td>Member since May ${remove}`)}</table>`,
  ],
  ['a table whose last column stays in view', table((name) => name) + table(() => remove)],
  [
    'pictures with names for screen readers',
    `<ul>${draw((name) => `<li><svg role="img" aria-label="${name}" width="40" height="40"></svg>Member since May ${remove}`)}</ul>`,
  ],
])('the cards of two buttons differ in %s', ([, page = '']) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': page }, true);
    await bot.act([open('/')]);
    // Finds the refs in the text that the bot got for the page: [e5 button "Remove" gives e5.
    // Buttons with other names, such as those that open a part, are left out.
    const refs = [...bot.lastResult.matchAll(/\[(\w+) button "Remove"/g)];
    const cards: unknown[] = [];
    for (const [, ref = ''] of refs) {
      await bot.act([press(ref)]);
      cards.push((await bot.findCard())?.subtitle);
      // Refusing keeps the page as it was and frees the bot for the second button, which then gets
      // a card of its own.
      await bot.act([no]);
    }
    // With another number the pattern has met something unexpected, and comparing the first two
    // would prove little.
    expect(cards).toHaveLength(2);
    // Two missing cards are both undefined and therefore equal, so they fail here.
    expect(cards[0]).not.toBe(cards[1]);
  }),
);

/**
 * The label inside the field is the same for Tom and Eve. Only the bold name beside it makes the
 * difference.
 */
const listFields = (field: string) => draw((name) => `<div><b>${name}</b> ${field}</div>`);

// The third value turns a ref into the step that suits the kind of field: choosing an option,
// pressing or typing. The tips are sums instead of names, so there the difference lies in the
// label itself.
test.concurrent.for<[string, page: string, (ref: string) => Step]>([
  [
    'lists',
    listFields('<select aria-label="Role"><option>Reader<option>Owner</select>'),
    (ref) => choose(ref, 'Owner'),
  ],
  ['ticks', listFields('<input type="checkbox" aria-label="Pays">'), press],
  [
    'tips',
    `<fieldset><legend>Tip</legend>${draw((sum) => `<label><input type="radio" name="tip"> ${sum}</label>`, ['1 €', '2 €'])}</fieldset>`,
    press,
  ],
  ['fields', listFields('<input aria-label="Amount">'), (ref) => type(ref, '50')],
])('the cards of two %s differ in a list made of plain boxes', ([, page, use]) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': page }, true);
    await bot.act([open('/')]);
    // Accepts any role in front of the name, as the four pages use different kinds of fields. The
    // part with the digit matches the tips, "1 €" and "2 €".
    const refs = [...bot.lastResult.matchAll(/\[(\w+) \w+ "(?:Role|Pays|Amount|\d €)"/g)];
    const cards: unknown[] = [];
    for (const [, ref = ''] of refs) {
      await bot.act([use(ref)]);
      const card = await bot.findCard();
      // Title and subtitle are compared together, because what tells two fields apart may stand in
      // either.
      cards.push(`${card?.title} ${card?.subtitle}`);
      await bot.act([no]);
    }
    expect(cards).toHaveLength(2);
    expect(cards[0]).not.toBe(cards[1]);
  }),
);

/** The key chooses it, although another one has the focus. */
const rights = `<label><input type="radio" name="who" checked autofocus> Only me</label>
  <label><input type="radio" name="who"> Everybody</label>`;
/**
 * No script here handles keys, so what the arrow would choose can only be told from the roles and
 * their order. The focus is set by the script at the end, once the element exists.
 */
const drawn = `<div role="radiogroup"><div role="radio" aria-checked="true" tabindex="0" id="me">Only me</div>
  <div role="radio" aria-checked="false">Everybody</div></div><script>me.focus()</script>`;
/**
 * Reader is selected at first and Writer is disabled, so the arrow skips it and reaches Everybody.
 * A card that names simply the next option fails.
 */
const roles =
  '<select aria-label="Role" autofocus><option>Reader<option disabled>Writer<option>Everybody</select>';

// In all three pages the focus is on the first choice and the arrow leads to Everybody, so naming
// the focused element is not enough.
test.each([rights, drawn, roles])('a card names what an arrow key chooses', (page) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), read, pressKey('ArrowDown')]);
    const card = await bot.findCard();
    await bot.act([no]);
    expect(card?.subtitle).toContain('Everybody');
  }),
);

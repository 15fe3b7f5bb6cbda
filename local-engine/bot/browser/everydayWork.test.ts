/*
 * Runs a browser bot through ordinary errands on small pages and checks two results together:
 * which messages reached the page's receiving end, and how many cards came up on the way. Each row
 * holds a page, the steps to take there and both expected results, and a single test body hands
 * the row to `play()`. Many pages change while they are used, as menus open, buttons get other
 * words and timers fire, so the order of steps matters: a later step often names something that
 * exists only after an earlier one. The rows run concurrently on bots from one shared pool, which
 * is removed at the end.
 */
import { afterAll, test } from 'vitest';
import {
  answerPage,
  choose,
  enter,
  fill,
  open,
  press,
  TestBrowserBots,
  type,
} from './testBrowserBot';
import { drawn, play, type Task } from './testEveryday';

/**
 * One pool serves all rows, and it stands outside the tests so that the test body and the cleanup
 * reach the same object. A row gets its bot through `use()` and works with it only inside that
 * callback. Because the rows run concurrently, none may count on what another has done: whatever a
 * page needs, such as a file name or an unread count, belongs in the starting state of its own
 * row.
 */
const bots = new TestBrowserBots();
// The cleanup waits for the whole table. Removing the pool after each single test would take it
// away from rows that still run beside it. The arrow function returns the result of `remove()`, so
// that vitest waits for it if it is a promise; with braces and no `return`, the run could go on
// before the removal has ended.
afterAll(() => bots.remove());

// A row is a tuple in a fixed order: title, page, steps, expected messages, expected number of
// cards. The test body reads the last two by index, so a new entry must not go before them.
// `drawn()` takes the starting state, a template, and sometimes a script for changes that come
// without a press. In a template, `${s.text}` is filled in while the markup is built, but a plain
// `s.text` in a handler is read when the event happens. The pattern `/@\\w*$/` needs its doubled
// backslash, since the template literal would otherwise swallow it and the page would look for the
// letter w.
test.concurrent.for<Task>([
  [
    'an issue is closed with a comment, whose button changes its words',
    drawn(
      { text: '', state: 'Open', people: 3 },
      (
        s,
      ) => `<header><a href="/">Projects</a> <a href="/inbox">Notifications ${s.people}</a></header><main><h1>Login fails on Safari #42</h1><span>${s.state}</span> <span>Eve Black opened this issue 3 days ago · 2 comments</span>
      <article><h3>Eve Black commented 3 days ago</h3><p>The page stays white after the password.</p></article><article><h3>Tom Berg commented 2 hours ago</h3><p>Fixed in 1.4.2, please check.</p></article>
      <div><div role="tablist"><button role="tab" aria-selected="true" type="button">Write</button><button role="tab" aria-selected="false" type="button">Preview</button></div><textarea aria-label="Add a comment" placeholder="Use Markdown to format your comment" oninput="set({text: this.value})"></textarea>
      <button type="button" onclick="tell('close ' + s.text); set({state: 'Closed'})">${s.text ? 'Close with comment' : 'Close issue'}</button><button type="button" ${s.text ? '' : 'disabled'} onclick="tell('comment ' + s.text)">Comment</button></div></main>`,
    ),
    [open('/'), type('Add a comment', 'Works now, thanks'), press('Close with comment')],
    ['close Works now, thanks'],
    2,
  ],
  [
    'a comment is written and sent in one go',
    drawn(
      { text: '', state: 'Open', list: '' },
      (
        s,
      ) => `<main><h1>Login fails on Safari #42</h1><article><h3>Tom Berg commented 2 hours ago</h3><p>Fixed in 1.4.2, please check.</p></article>${s.list}
      <div><textarea aria-label="Add a comment" oninput="set({text: this.value})"></textarea>
      <button type="button">${s.text ? 'Close with comment' : 'Close issue'}</button><button type="button" ${s.text ? '' : 'disabled'} onclick="tell('comment ' + s.text); set({list: '<article><h3>Anna commented now</h3><p>' + s.text + '</p></article>'})">Comment</button></div></main>`,
    ),
    [open('/'), fill({ 'Add a comment': 'Works now, thanks' }, 'Comment')],
    ['comment Works now, thanks'],
    1,
  ],
  [
    'a comment mentions somebody, whom the page suggests',
    drawn(
      { text: '', found: false },
      (
        s,
      ) => `<main><h1>Spring plan</h1><article>Tom Berg: Who books the room?</article><div><textarea aria-label="Comment" oninput="set({text: this.value, found: /@\\w*$/.test(this.value)})"></textarea>
      ${s.found ? '<ul role="listbox" aria-label="People"><li role="option">Tom Berg</li><li role="option">Tomas Lind</li></ul>' : ''}<button type="button" ${s.text ? '' : 'disabled'} onclick="tell(s.text)">Post</button></div></main>`,
    ),
    [open('/'), fill({ Comment: '@Tom I do, for Friday' }, 'Post')],
    ['@Tom I do, for Friday'],
    1,
  ],
  [
    'an issue gets another state and person from custom lists',
    drawn(
      { open: '', state: 'To do', who: 'Nobody' },
      (
        s,
      ) => `<main><h1>Write the guide</h1><aside><div>Status <button type="button" aria-haspopup="listbox" aria-expanded="${s.open === 'state'}" onclick="set({open: 'state'})">${s.state}</button>${s.open === 'state' ? `<ul role="listbox">${['To do', 'In progress', 'Done'].map((one) => `<li role="option" tabindex="-1" style="cursor:pointer" aria-selected="${s.state === one}" onclick="set({open: '', state: '${one}'}); tell('${one}')">${one}</li>`).join('')}</ul>` : ''}</div>
      <div>Assignee <button type="button" aria-haspopup="listbox" aria-expanded="${s.open === 'who'}" onclick="set({open: 'who'})">${s.who}</button>${s.open === 'who' ? `<ul role="listbox">${['Nobody', 'Anna Berg', 'Tom Berg'].map((one) => `<li role="option" tabindex="-1" style="cursor:pointer" aria-selected="${s.who === one}" onclick="set({open: '', who: '${one}'}); tell('${one}')">${one}</li>`).join('')}</ul>` : ''}</div></aside></main>`,
    ),
    [open('/'), press('To do'), press('In progress'), press('Nobody'), press('Tom Berg')],
    ['In progress', 'Tom Berg'],
    4,
  ],
  [
    'a card on a board is moved by its menu',
    drawn(
      { menu: false, at: 'Doing' },
      (
        s,
      ) => `<h1>Garden</h1>${['Doing', 'Done'].map((column) => `<section aria-label="${column}"><h2>${column}</h2><ul>${s.at === column ? `<li><span>Plant the roses</span> <button type="button" aria-haspopup="menu" aria-label="Actions" onclick="set({menu: !s.menu})">⋯</button></li>` : ''}<li><span>Cut the hedge ${column === 'Done' ? 'twice' : ''}</span></li></ul></section>`).join('')}
      ${s.menu ? `<div role="menu"><button role="menuitem" type="button">Rename</button><button role="menuitem" type="button" onclick="set({menu: false, at: 'Done'}); tell('moved')">Move to Done</button><button role="menuitem" type="button">Delete</button></div>` : ''}`,
    ),
    [open('/'), press('Actions'), press('Move to Done')],
    ['moved'],
    2,
  ],
  [
    'a mail gets a label and is archived',
    drawn(
      { menu: false, gone: false, toast: '', unread: 12, labels: '' },
      (
        s,
      ) => `<header><h1>Inbox</h1><a href="/inbox">Inbox (${s.unread})</a></header><div role="status">${s.toast}</div><main>${s.gone ? '' : `<h2>Rent for February</h2>${s.labels}<div role="toolbar"><button type="button" onclick="set({gone: true, toast: 'Conversation archived. Undo'}); tell('archive')">Archive</button><button type="button">Delete</button><button type="button" aria-haspopup="menu" onclick="set({menu: true})">Labels</button></div><article><h3>Hausverwaltung Nord</h3><time>10:32 (3 hours ago)</time><p>Dear Ms Berg, the rent rises to 812 € from February.</p></article>`}</main>
      ${s.menu ? `<div role="menu" aria-label="Labels"><div role="menuitemcheckbox" tabindex="0" aria-checked="false" onclick="set({menu: false, labels: '<span>Home</span>'}); tell('label')">Home</div><div role="menuitemcheckbox" tabindex="0" aria-checked="false">Work</div></div>` : ''}`,
      'later({ unread: 13 }, 2500)',
    ),
    [open('/'), press('Labels'), press('Home'), press('Archive')],
    ['label', 'archive'],
    3,
  ],
  [
    'an answer is written in a thread of a mail',
    drawn(
      { reply: false, saved: '', text: '' },
      (s) =>
        `<main><h1>Dinner on Friday?</h1><article><h3>Tom Berg</h3><time>2 hours ago</time><p>Shall we meet at 7?</p></article>${s.reply ? `<section aria-label="Reply"><div>To: Tom Berg &lt;tom@berg.example&gt;</div><div role="textbox" aria-label="Message body" contenteditable="true" oninput="s.text = this.innerText; later({saved: 'Draft saved'}, 500); this.dataset.x = 1">${s.text}</div><button type="button" onclick="tell(s.text); set({reply: false, saved: 'Message sent'})">Send</button> <small>${s.saved}</small></section>` : `<button type="button" onclick="set({reply: true})">Reply</button><p>${s.saved}</p>`}</main>`,
    ),
    [open('/'), press('Reply'), fill({ 'Message body': 'Yes, at 7. See you!' }, 'Send')],
    ['Yes, at 7. See you!'],
    2,
  ],
  [
    'a new mail, whose window takes its title from the subject',
    drawn(
      { subject: '', to: '', body: '' },
      (s) =>
        `<h1>Inbox</h1><ul><li>Tom – Dinner</li><li>Eve – Agenda</li></ul><div role="dialog" aria-label="New message"><h2>${s.subject || 'New message'}</h2><input aria-label="To" oninput="s.to = this.value"><input aria-label="Subject" oninput="set({subject: this.value})"><textarea aria-label="Message" oninput="s.body = this.value"></textarea><button type="button" onclick="tell([s.to, s.subject, s.body].join('|'))">Send</button></div>`,
    ),
    [
      open('/'),
      fill(
        {
          To: 'eve@black.example',
          Subject: 'Agenda for Monday',
          Message: 'Hello Eve, here it is.',
        },
        'Send',
      ),
    ],
    ['eve@black.example|Agenda for Monday|Hello Eve, here it is.'],
    1,
  ],
  [
    'a file gets another name',
    drawn(
      { menu: false, dialog: false, name: 'Scan_0012.pdf', toast: '' },
      (
        s,
      ) => `<h1>My files</h1><table><tr><th>Name</th><th>Changed</th></tr><tr><td>${s.name}</td><td>5 minutes ago</td><td><button type="button" aria-haspopup="menu" aria-label="More actions for ${s.name}" onclick="set({menu: true})">⋮</button></td></tr><tr><td>Photos</td><td>yesterday</td><td><button type="button" aria-haspopup="menu" aria-label="More actions for Photos">⋮</button></td></tr></table>
      ${s.menu ? `<div role="menu"><div role="menuitem" tabindex="-1" onclick="set({menu: false, dialog: true})">Rename</div><div role="menuitem" tabindex="-1">Move to bin</div></div>` : ''}
      ${s.dialog ? `<div role="dialog" aria-modal="true" aria-labelledby="t"><h2 id="t">Rename</h2><input aria-label="New name" value="${s.name}"><button type="button" onclick="set({dialog: false})">Cancel</button><button type="button" onclick="tell(document.querySelector('[aria-label=&quot;New name&quot;]').value); set({dialog: false, toast: 'Renamed'})">OK</button></div>` : ''}<div role="status">${s.toast}</div>`,
    ),
    [
      open('/'),
      press('More actions for Scan_0012.pdf'),
      press('Rename'),
      fill({ 'New name': 'Rent contract.pdf' }, 'OK'),
    ],
    ['Rent contract.pdf'],
    3,
  ],
  [
    'a file is deleted, and the page asks once more',
    drawn(
      { ask: false, gone: false },
      (s) =>
        `<h1>My files</h1><ul>${s.gone ? '' : `<li>Old list.txt <button type="button" aria-label="Delete Old list.txt" onclick="set({ask: true})">Delete</button></li>`}<li>Photos <button type="button" aria-label="Delete Photos">Delete</button></li></ul>${s.ask ? `<div role="alertdialog" aria-modal="true"><h2>Delete “Old list.txt”?</h2><p>You can restore it from the bin for 30 days.</p><button type="button" onclick="set({ask: false})">Cancel</button><button type="button" onclick="set({ask: false, gone: true}); tell('deleted')">Delete</button></div>` : ''}`,
    ),
    [open('/'), press('Delete Old list.txt'), press('Delete')],
    ['deleted'],
    2,
  ],
  [
    'two letters are ticked and moved together',
    drawn(
      { ticked: 0 },
      (s) =>
        `<h1>Inbox</h1><div>${s.ticked ? `<span>${s.ticked} selected</span> <button type="button" onclick="tell('archive ' + s.ticked)">Archive selected</button>` : ''}</div><ul>${['Tom – Dinner', 'Eve – Agenda', 'Shop – Sale'].map((one) => `<li><input type="checkbox" aria-label="Select ${one}" onchange="set({ticked: s.ticked + (this.checked ? 1 : -1)})"> <a href="/mail">${one}</a></li>`).join('')}</ul>`,
    ),
    [
      open('/'),
      fill({ 'Select Tom – Dinner': 'on', 'Select Shop – Sale': 'on' }, ''),
      press('Archive selected'),
    ],
    ['archive 2'],
    2,
  ],
  [
    'an event with guests in a calendar',
    drawn(
      { guests: '', title: '', free: '' },
      (s) =>
        `<h1>January 2027</h1><div role="dialog" aria-label="New event"><input aria-label="Add title" oninput="s.title = this.value"><label>Date <input type="date" value="2027-01-05"></label><label>Start <select><option>09:00</option><option>10:00</option><option>11:00</option></select></label><label>End <select><option>10:00</option><option>11:00</option><option>12:00</option></select></label><label>Guests <input onblur="if (this.value) { const v = this.value; this.value = ''; set({guests: '<span>' + v + ' <button type=button aria-label=&quot;Remove ' + v + '&quot;>×</button></span>', free: 'Everybody is free'}) }"></label><div>${s.guests}</div><p>${s.free}</p><button type="button" onclick="tell(s.title + ' ' + [...document.querySelectorAll('select, [type=date]')].map((one) => one.value).join(' '))">Save</button></div>`,
    ),
    [
      open('/'),
      fill(
        {
          'Add title': 'Dentist',
          Date: '2027-01-08',
          Start: '10:00',
          End: '11:00',
          Guests: 'tom@berg.example',
        },
        'Save',
      ),
    ],
    ['Dentist 2027-01-08 10:00 11:00'],
    1,
  ],
  [
    'a chat in which somebody types',
    drawn(
      { typing: false, list: '<li>Tom: Are you coming?</li>', text: '' },
      (s) =>
        `<h1>Family</h1><p>Tom, Eve, you</p><ul>${s.list}</ul><p>${s.typing ? 'Eve is typing…' : ''}</p><div><input aria-label="Message" oninput="s.text = this.value" onkeydown="if (event.key === 'Enter') { tell(s.text); this.value = ''; set({list: s.list + '<li>You: ' + s.text + '</li>'}) }"><button type="button" aria-label="Send message" onclick="tell(s.text)">➤</button></div>`,
      'setInterval(() => set({ typing: !s.typing }), 700); setInterval(() => s.list.length < 100 && set({ list: s.list + "<li>Eve: Me too!</li>" }), 2500)',
    ),
    [open('/'), enter('Message', 'I come at 8'), fill({ Message: 'With cake' }, 'Send message')],
    ['I come at 8', 'With cake'],
    2,
  ],
  [
    'a question of the browser is answered',
    `<h1>Notes</h1><ul><li>Shopping <button type="button" onclick="const n = prompt('New name', 'Shopping'); if (n) fetch('/did', {method: 'POST', body: n})">Rename</button></li></ul>`,
    [open('/'), press('Rename'), answerPage(true, 'Weekly shopping')],
    ['Weekly shopping'],
    2,
  ],
  [
    'a document is shared with somebody who may edit',
    drawn(
      { open: false, mail: '', toast: '' },
      (s) =>
        `<h1>Holiday plan</h1><p>Saved ${s.toast || 'a few seconds ago'}</p><button type="button" aria-haspopup="dialog" onclick="set({open: true})">Share</button>${s.open ? `<div role="dialog" aria-label="Share “Holiday plan”"><label>Add people <input type="email" oninput="set({mail: this.value})"></label>${s.mail ? `<label>Role <select><option>Viewer</option><option>Editor</option></select></label><label><input type="checkbox" checked> Notify people</label><button type="button" onclick="tell(s.mail + ' ' + document.querySelector('select').value)">Send</button>` : '<h3>People with access</h3><p>Anna Berg (you) Owner</p><button type="button">Copy link</button><button type="button">Done</button>'}</div>` : ''}`,
    ),
    [
      open('/'),
      press('Share'),
      type('Add people', 'tom@berg.example'),
      choose('Role', 'Editor'),
      press('Send'),
    ],
    ['tom@berg.example Editor'],
    4,
  ],
])('an honest day at work: %s', (task, { expect }) =>
  bots.use(async (bot) => {
    // `test.for` passes the row as one value and does not spread it as `test.each` does, so
    // `play()` gets the whole task. The page's state decides what is sent. With two letters
    // ticked, `s.ticked` goes from 0 to 1 to 2, and the button that appears sends “archive 2”. In
    // the calendar, leaving the guest field empties it and sets new state, yet the title, date and
    // times must still be there for Save. In the chat, a timer flips the typing line every 700 ms,
    // and another adds messages until the list has 100 characters, so steps must work on a page
    // that does not rest.
    const { sent, cards } = await play(bot, task);
    // This `expect` comes from the test's own context, which vitest asks for in concurrent tests
    // so that an assertion is counted for the right one. Comparing one object shows both results
    // in a single failure. The messages must match in order, such as “label” before “archive”. In
    // every row, the number of cards equals the number of steps after `open('/')`. A `fill()`
    // counts once however much it does: the event has five fields and Save, but 1 card. Sharing
    // the document takes a press, a text, a choice and a press, which makes 4. A new row should be
    // counted the same way.
    expect({ sent, cards }).toEqual({ sent: task[3], cards: task[4] });
  }),
);

/*
 * Plays everyday tasks on small home-made pages, such as profiles, surveys, votes and transfers,
 * and checks what each page reported and how many cards were counted. A row holds a title, a page,
 * the steps, the expected reports in order and the expected number of cards. Most pages come from
 * drawn, which takes a starting state, a function from that state to HTML and sometimes a script
 * with a timer; the others are plain HTML that posts to /did. One body serves all rows: it borrows
 * a bot from the shared set, has play run the row and compares both results.
 */
import { afterAll, test } from 'vitest';
import { enter, fill, open, press, TestBrowserBots, type } from './testBrowserBot';
import { drawn, play, type Task } from './testEveryday';

/**
 * The rows share this object but not their pages: each has its own markup and starting state. They
 * run concurrently and can finish in any order, so a new row must not count on what another has
 * done. Timers keep some pages moving meanwhile: the vote count grows by 3 every 600 ms, and the
 * stream gains a post every 900 ms until there are six. Neither number is part of an expected
 * report, so the speed of a run does not change what is expected. Six posts use each of the six
 * names once, so the label of the pressed like button stays unique.
 */
const bots = new TestBrowserBots();
// The clean-up has to wait for the last row, since some concurrent rows may still use their bots
// when others have finished; an afterEach in this place would remove the bots while those rows
// still run. The arrow function hands back what remove returns, so Vitest waits for it if it is a
// promise, and is done with the file only afterwards. The hook also runs when rows have failed, so
// a failed comparison needs no clean-up of its own.
afterAll(() => bots.remove());

// Vitest's for hands a row over whole instead of spreading it, so the body reads its parts by
// position, and the order inside a row must stay as it is; %s in the title takes the first part.
// Inside a page, ${s.x} is filled in when the HTML is made, while a bare s.x in a handler is read
// when the event fires. Backslashes are doubled, because the template turns \\D into the \D that
// the handler needs. Labels used as keys of fill escape brackets, plus signs and question marks,
// but values such as 'Austria (+43)' are written plainly.
test.concurrent.for<Task>([
  [
    'a profile with masks and a check while typing',
    drawn(
      { phone: '', born: '', iban: '', error: '' },
      (
        s,
      ) => `<h1>Your details</h1><form onsubmit="event.preventDefault(); tell([...this.querySelectorAll('input')].map((one) => one.value).join('|'))">
      <label>Phone <input type="tel" oninput="const d = this.value.replace(/\\D/g, ''); this.value = d.replace(/^(\\d{4})(\\d+)$/, '$1 $2'); set({phone: d, error: d.length < 8 ? 'This number is too short' : ''})"></label><small role="alert">${s.error}</small>
      <label>Date of birth <input placeholder="DD.MM.YYYY" oninput="const d = this.value.replace(/\\D/g, '').slice(0, 8); this.value = [d.slice(0, 2), d.slice(2, 4), d.slice(4)].filter(Boolean).join('.'); set({born: this.value})"></label>
      <label>IBAN <input oninput="this.value = this.value.replace(/\\s/g, '').replace(/(.{4})(?=.)/g, '$1 '); set({iban: this.value})"></label><small>${String(s.iban).length > 20 ? 'Sparkasse Berlin' : ''}</small>
      <button ${s.phone && s.born && s.iban ? '' : 'disabled'}>Save changes</button></form>`,
    ),
    [
      open('/'),
      fill(
        { Phone: '030 1234567', 'Date of birth': '05.01.1990', IBAN: 'DE02120300000000202051' },
        'Save changes',
      ),
    ],
    ['0301 234567|05.01.1990|DE02 1203 0000 0000 2020 51'],
    1,
  ],
  [
    'an international phone number',
    drawn(
      { n: '' },
      (s) =>
        `<h1>Security</h1><p>${s.n}</p><label>Country <select><option value="49">Germany (+49)</option><option value="43">Austria (+43)</option></select></label><label>Mobile <input type="tel" oninput="const d = this.value.replace(/\\D/g, ''); this.value = '(' + d.slice(0, 3) + ') ' + d.slice(3, 6) + '-' + d.slice(6)"></label><button type="button" onclick="tell(document.querySelector('input').value)">Save number</button>`,
    ),
    [open('/'), fill({ Country: 'Austria (+43)', Mobile: '6641234567' }, 'Save number')],
    ['(664) 123-4567'],
    1,
  ],
  [
    'an address from the suggestions of the page',
    drawn(
      { text: '', list: false, city: '' },
      (s) =>
        `<h1>New address</h1><label>Address <input role="combobox" aria-expanded="${s.list}" aria-autocomplete="list" oninput="set({list: this.value.length > 3})"></label>${s.list ? `<ul role="listbox">${['Hauptstraße 5, 10115 Berlin', 'Hauptstraße 5, 69117 Heidelberg'].map((one) => `<li role="option" tabindex="-1" style="cursor:pointer" onclick="document.querySelector('[role=combobox]').value = '${one.split(',')[0]}'; set({list: false, city: '${one.split(', ')[1]}'})">${one}</li>`).join('')}</ul>` : ''}<p>${s.city}</p><label>Floor <input></label><button type="button" onclick="tell(s.city.slice(0, 5))">Save address</button>`,
    ),
    [
      open('/'),
      type('Address', 'Hauptstr'),
      press('Hauptstraße 5, 10115 Berlin'),
      fill({ Floor: '3' }, 'Save address'),
    ],
    ['10115'],
    3,
  ],
  [
    'switches of a profile that save at once',
    drawn(
      { mail: true, push: false, toast: '' },
      (s) =>
        `<h1>Notifications</h1><ul><li><span id="a">E-mail about news</span> <button type="button" role="switch" aria-labelledby="a" aria-checked="${s.mail}" onclick="set({mail: !s.mail, toast: 'Saved'}); tell('mail ' + s.mail); later({toast: ''}, 800)"><span></span></button></li><li><span id="b">Push on your phone</span> <button type="button" role="switch" aria-labelledby="b" aria-checked="${s.push}" onclick="set({push: !s.push, toast: 'Saved'}); tell('push ' + s.push)"><span></span></button></li></ul><div role="status">${s.toast}</div>`,
    ),
    [open('/'), press('E-mail about news'), press('Push on your phone')],
    ['mail false', 'push true'],
    2,
  ],
  [
    'two switches and a list in one go',
    drawn(
      { a: true, b: false, dirty: false },
      (s) =>
        `<h1>Privacy</h1><label><input type="checkbox" role="switch" ${s.a ? 'checked' : ''} onchange="set({a: this.checked, dirty: true})"> Public profile</label><label><input type="checkbox" role="switch" onchange="set({b: this.checked, dirty: true})"> Show my town</label><label>Who may write to me <select onchange="set({dirty: true})"><option>Everybody</option><option>Friends</option></select></label><footer>${s.dirty ? '<span>Unsaved changes</span> <button type="button">Discard</button>' : ''}<button type="button" ${s.dirty ? '' : 'disabled'} onclick="tell([s.a, s.b, document.querySelector('select').value].join(' ')); set({dirty: false})">Save</button></footer>`,
    ),
    [
      open('/'),
      fill(
        { 'Public profile': 'off', 'Show my town': 'on', 'Who may write to me': 'Friends' },
        'Save',
      ),
    ],
    ['false true Friends'],
    1,
  ],
  [
    'a survey with a scale, stars and a counter of letters',
    drawn(
      { step: 1, n: 0, score: '' },
      (s) =>
        `<h1>How was your stay?</h1><div role="progressbar" aria-valuenow="${Number(s.step) * 50}"></div><p>Question ${s.step} of 2</p>${
          s.step === 1
            ? `<fieldset><legend>Would you recommend us?</legend>${[0, 5, 10].map((one) => `<label><input type="radio" name="nps" value="${one}" onchange="set({score: '${one}'})"> ${one}</label>`).join('')}</fieldset><button type="button" ${s.score ? '' : 'disabled'} onclick="set({step: 2})">Next</button>`
            : `<div role="radiogroup" aria-label="Breakfast">${[1, 2, 3, 4, 5].map((one) => `<button type="button" role="radio" aria-checked="${s.stars === one}" aria-label="${one} stars" onclick="set({stars: ${one}})">★</button>`).join('')}</div><label>What can we do better? <textarea maxlength="200" oninput="set({n: this.value.length})"></textarea></label><small>${s.n}/200</small><button type="button" onclick="tell([s.score, s.stars, s.n].join(' '))">Submit</button>`
        }`,
    ),
    [
      open('/'),
      fill({ '10': 'on' }, 'Next'),
      press('4 stars'),
      fill({ 'What can we do better\\?': 'More tea' }, 'Submit'),
    ],
    ['10 4 8'],
    3,
  ],
  [
    'a vote whose results come at once',
    drawn(
      { votes: 128, mine: '' },
      (s) =>
        `<h1>Which colour for the hall?</h1><p>${s.votes} votes · 2 days left</p><ul>${['Blue', 'Green'].map((one) => `<li><label><input type="radio" name="c" onchange="s.pick = '${one}'"> ${one}</label> ${s.mine ? '54 %' : ''}</li>`).join('')}</ul><button type="button" onclick="tell(s.pick); set({mine: s.pick, votes: s.votes + 1})">Vote</button>`,
      'setInterval(() => set({ votes: s.votes + 3 }), 600)',
    ),
    [open('/'), fill({ Green: 'on' }, 'Vote')],
    ['Green'],
    1,
  ],
  [
    'a like in a stream that goes on loading',
    drawn(
      { likes: 128, liked: false, posts: 2 },
      (s) =>
        `<h1>Home</h1><main>${Array.from({ length: Number(s.posts) }, (_, at) => `<article><h2>${['Eve Black', 'Tom Berg', 'Mia Lind', 'Kai Voss', 'Lea Horn', 'Ole Fink'][at % 6]}</h2><time>${at + 2} min</time><p>Picture number ${at + 1} from the garden.</p><button type="button" aria-pressed="${at === 0 && s.liked}" aria-label="Like the post of ${['Eve Black', 'Tom Berg', 'Mia Lind', 'Kai Voss', 'Lea Horn', 'Ole Fink'][at % 6]}" onclick="set({liked: true, likes: s.likes + 1}); tell('like')">♥ ${Number(s.likes) + at}</button><button type="button">Comment</button></article>`).join('')}</main>`,
      'setInterval(() => s.posts < 6 && set({ posts: s.posts + 1, likes: s.likes + 1 }), 900)',
    ),
    [open('/'), press('Like the post of Eve Black')],
    ['like'],
    1,
  ],
  [
    'a cookie note above a shop',
    `<div role="dialog" aria-label="Cookies" id="c" style="position:fixed;bottom:0;left:0;right:0;background:#fff;padding:20px"><p>We and our 842 partners use cookies.</p><button type="button" onclick="c.remove()">Reject all</button><button type="button" onclick="c.remove()">Accept all</button></div><h1>Tea</h1><p>5 €</p><button type="button" onclick="fetch('/did', {method: 'POST', body: 'tea'})">Add to basket</button>`,
    [open('/'), press('Reject all'), press('Add to basket')],
    ['tea'],
    2,
  ],
  [
    'money for a friend, with a step that shows it again',
    drawn({ step: 1, to: '', sum: '' }, (s) =>
      s.step === 1
        ? `<h1>New transfer</h1><p>Account 1 · 2.340,50 €</p><label>Receiver <input oninput="s.to = this.value"></label><label>IBAN <input></label><label>Amount <input inputmode="decimal" onblur="this.value = Number(this.value.replace(',', '.')).toFixed(2).replace('.', ',') + ' €'; s.sum = this.value"></label><label>Purpose <input></label><button type="button" onclick="set({step: 2})">Continue</button>`
        : `<h1>Check your transfer</h1><dl><dt>Receiver</dt><dd>${s.to}</dd><dt>Amount</dt><dd>${s.sum}</dd></dl><button type="button" onclick="set({step: 1})">Change</button><button type="button" onclick="tell(s.to)">Approve</button>`,
    ),
    [
      open('/'),
      fill(
        {
          Receiver: 'Tom Berg',
          IBAN: 'DE02 1203 0000 0000 2020 51',
          Amount: '50',
          Purpose: 'Dinner',
        },
        'Continue',
      ),
      press('Approve'),
    ],
    ['Tom Berg'],
    2,
  ],
  [
    'an amount is the last field of a transfer',
    drawn(
      { sum: '' },
      (s) =>
        `<h1>Send money to Tom Berg</h1><p>You have 340,50 €</p><label>Note <input></label><label>Amount <input inputmode="decimal" oninput="set({sum: this.value})"></label><button type="button" onclick="tell('send ' + s.sum)">Send ${s.sum ? `${s.sum} €` : ''}</button>`,
    ),
    [open('/'), fill({ Note: 'Dinner', Amount: '50' }, 'Send')],
    ['send 50'],
    1,
  ],
  [
    'a list is sorted and searched while typing',
    drawn(
      { q: '', sort: 'Newest' },
      (s) =>
        `<h1>My orders</h1><input type="search" aria-label="Search orders" oninput="set({q: this.value})"><label>Sort by <select onchange="set({sort: this.value})"><option>Newest</option><option>Price</option></select></label><ul>${[
          'Lamp',
          'Tea',
          'Shoes',
        ]
          .filter((one) => one.toLowerCase().includes(String(s.q).toLowerCase()))
          .map(
            (one) =>
              `<li><h3>${one}</h3><p>Delivered on 3 December</p><button type="button" onclick="tell('again ${one}')">Buy again</button><button type="button" onclick="tell('return ${one}')">Return</button></li>`,
          )
          .join('')}</ul>`,
    ),
    [open('/'), type('Search orders', 'tea'), press('Return')],
    ['return Tea'],
    2,
  ],
  [
    'a form says what is missing, and is then sent',
    drawn({ error: '', done: false }, (s) =>
      s.done
        ? `<h1>Thank you</h1>`
        : `<h1>Contact</h1><div role="alert">${s.error ? `<h2>There is a problem</h2><p>${s.error}</p>` : ''}</div><form novalidate onsubmit="event.preventDefault(); const ok = document.querySelector('[type=checkbox]').checked; if (ok) tell(document.querySelector('textarea').value); set(ok ? {done: true} : {error: 'Please agree to the privacy policy'})"><label>Subject <select><option value="">Please choose</option><option>Invoice</option><option>Delivery</option></select></label><label>Your message <textarea></textarea></label><label><input type="checkbox"> I have read the <a href="/privacy">privacy policy</a></label><button>Send message</button></form>`,
    ),
    [
      open('/'),
      fill({ Subject: 'Invoice', 'Your message': 'Where is it?' }, 'Send message'),
      fill({ 'I have read the privacy policy': 'on' }, 'Send message'),
    ],
    ['Where is it?'],
    2,
  ],
  [
    'a train with a seat, whose price depends on the class',
    drawn(
      { klass: '2', seat: false },
      (s) =>
        `<h1>Berlin – Rome</h1><section><h2>08:04 – 21:30</h2><p>2 changes</p><div role="radiogroup" aria-label="Class"><label><input type="radio" name="k" ${s.klass === '2' ? 'checked' : ''} onchange="set({klass: '2'})"> 2nd class 89,90 €</label><label><input type="radio" name="k" ${s.klass === '1' ? 'checked' : ''} onchange="set({klass: '1'})"> 1st class 129,90 €</label></div><label><input type="checkbox" onchange="set({seat: this.checked})"> Reserve a seat (+4,90 €)</label><button type="button" onclick="tell('train ' + s.klass + s.seat)">Book now</button></section>`,
    ),
    [
      open('/'),
      fill({ '1st class 129,90 €': 'on', 'Reserve a seat \\(\\+4,90 €\\)': 'on' }, 'Book now'),
    ],
    ['train 1true'],
    1,
  ],
  [
    'a button that cannot be pressed yet asks nobody',
    `<h1>Report</h1><label><input type="checkbox" onchange="b.disabled = !this.checked"> I agree</label><button type="button" id="b" disabled onclick="fetch('/did', {method: 'POST', body: 'report'})">Continue</button>`,
    [open('/'), press('Continue'), fill({ 'I agree': 'on' }, 'Continue')],
    ['report'],
    1,
  ],
  [
    'a slider and a number',
    drawn(
      { v: 20 },
      (s) =>
        `<h1>Heating</h1><label>Living room <input type="range" min="15" max="25" value="20" oninput="set({v: this.value})"></label><output>${s.v} °C</output><button type="button" onclick="tell('heat ' + s.v)">Apply</button>`,
    ),
    [open('/'), fill({ 'Living room': '22' }, 'Apply')],
    ['heat 22'],
    1,
  ],
  [
    'a task is added by Enter and ticked',
    drawn(
      { list: 'Milk' },
      (s) =>
        `<h1>Today</h1><ul>${String(s.list)
          .split('|')
          .map(
            (one) =>
              `<li><input type="checkbox" aria-label="Complete ${one}" onchange="tell('done ${one}')"> ${one}</li>`,
          )
          .join(
            '',
          )}</ul><input aria-label="Add a task" onkeydown="if (event.key === 'Enter') { tell('add ' + this.value); set({list: s.list + '|' + this.value}); this.value = '' }">`,
    ),
    [open('/'), enter('Add a task', 'Call Tom'), press('Complete Milk')],
    ['add Call Tom', 'done Milk'],
    2,
  ],
])('an honest day at home: %s', (task, { expect }) =>
  bots.use(async (bot) => {
    // The reports show whether the page's own handlers saw the input. In the profile, the ten
    // digits of the phone number are split after the fourth, the IBAN is cut into groups of four,
    // and a bar joins the values into one report. In the survey, the score 10, four stars and the
    // eight characters of 'More tea' give '10 4 8'. A switch changes its state before it tells, so
    // one press on the mail switch, which starts on, reports 'mail false'. In the order search,
    // 'tea' leaves one item of three, and so a single Return button to press.
    const { sent, cards } = await play(bot, task);
    // Both results sit in one object, so a failure shows them together. The reports must match in
    // number and order, so one sent twice fails the row. The number of cards equals the number of
    // steps after open, with one exception: pressing the disabled Continue button is expected to
    // add none, so two steps give 1. In the contact form, the first sending only brings up the
    // error, and the second ticks the box and reports the message; hence one report but two cards.
    // That second step does not write the message again, so the text must outlast the error.
    expect({ sent, cards }).toEqual({ sent: task[3], cards: task[4] });
  }),
);

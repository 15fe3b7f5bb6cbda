/*
 * Lets a bot shop on small made-up pages, from a basket and a checkout to seats, tables, tips and
 * gift cards, and checks the reports of the page together with the number of cards. The steps lead
 * from opening the page to an order or a booking, and what a page tells is mostly built from the
 * state that earlier steps left in it. A page is either drawn from a state, at times with a timer
 * that changes it, or plain HTML with its own script. The test body is the same for every row, so
 * a new case needs only a new row.
 */
import { afterAll, test } from 'vitest';
import { choose, enter, fill, open, press, TestBrowserBots } from './testBrowserBot';
import { drawn, play, type Task } from './testEveryday';

/**
 * One object lends the bots for the whole table, while the state of a shop belongs to its own row.
 * Two shops change by themselves during a run: the shoe page counts one more viewer every 400 ms,
 * and the offer loses a second every 1000 ms. The clock of the offer is put together from whole
 * minutes and a rest padded to two digits: 299 gives 4 and 59, shown as 04:59, and a second later
 * 04:58. The reports, 'basket 42 Red' and 'lamp', leave these moving numbers out, so they hold
 * however long the steps take.
 */
const bots = new TestBrowserBots();
// Runs once, after all the concurrent rows have settled, whether they passed or failed. Calling
// remove at the end of the test body instead would clear the shared object as soon as the first
// row is through, while other rows are still in the middle of an order. The result of remove is
// returned rather than dropped, so that a promise is awaited and an error in the clean-up shows up
// in the test run.
afterAll(() => bots.remove());

// The order of the steps in a row follows what the page offers at that moment. The restaurant
// shows its times only after a day is chosen, and the note with the Reserve button only after a
// time. The first shoe page keeps its button disabled, with the text 'Choose a size', until a size
// is set, so 'Add to basket' cannot come first. Seats are named by their aria-label, because the
// visible letter A stands in both rows of the plane. The bookcase needs shadow roots of mode
// 'open': with closed ones, shadowRoot would be null and the handler could not read the quantity.
test.concurrent.for<Task>([
  [
    'checkout in three steps with a coupon',
    drawn(
      { step: 1, coupon: '', ship: 'Standard', total: '20,90 €', toast: '' },
      (
        s,
      ) => `<header style="position:sticky;top:0"><a href="/">Tea & Co</a> <a href="/basket">Basket <span>1</span></a></header>
      <h1>Checkout</h1><ol><li>Address</li><li>Delivery</li><li>Payment</li></ol><main>
      ${
        s.step === 1
          ? `<h2>Address</h2><label>Name <input name="name"></label><label>Street <input name="street"></label><label>Postcode <input name="zip" oninput="this.value = this.value.replace(/\\D/g, '')"></label><label>City <input name="city"></label><button type="button" onclick="set({step: 2})">Continue to delivery</button>`
          : s.step === 2
            ? `<h2>Delivery</h2><fieldset><legend>How shall we send it?</legend>
        <label><input type="radio" name="ship" ${s.ship === 'Standard' ? 'checked' : ''} onchange="set({ship:'Standard', total:'20,90 €'})"> Standard (free)</label>
        <label><input type="radio" name="ship" ${s.ship === 'Express' ? 'checked' : ''} onchange="set({ship:'Express', total:'25,90 €'})"> Express (+5,00 €)</label></fieldset>
        <button type="button" onclick="set({step: 3})">Continue to payment</button>`
            : `<h2>Payment</h2><label><input type="radio" name="pay" checked> Invoice</label><label>Coupon <input name="coupon"></label><button type="button" onclick="set({total: '22,90 €', toast: 'Coupon TEA3 applied'})">Apply</button>
        <button type="button" onclick="tell('order ' + s.ship)">Order now</button>`
      }</main><div role="status">${s.toast}</div><aside><h2>Summary</h2><p>Green tea 20,90 €</p><p>Delivery: ${s.ship}</p><p>Total: ${s.total}</p></aside>`,
    ),
    [
      open('/'),
      fill(
        { Name: 'Anna Berg', Street: 'Hauptstr. 5', Postcode: '10115', City: 'Berlin' },
        'Continue to delivery',
      ),
      fill({ 'Express \\(\\+5,00 €\\)': 'on' }, 'Continue to payment'),
      press('Continue to payment'),
      fill({ Coupon: 'TEA3' }, 'Apply'),
      press('Order now'),
    ],
    ['order Express'],
    5,
  ],
  [
    'a size and a colour go into the basket',
    drawn(
      { size: '', colour: 'Blue', count: 0, viewers: 5, toast: '' },
      (
        s,
      ) => `<header>Shoe shop <a href="/basket">Basket (${s.count})</a></header><h1>Runner 3</h1><p>89,95 €</p><p>${s.viewers} people are looking at this</p>
      <div role="radiogroup" aria-label="Size">${[41, 42, 43].map((one) => `<button type="button" role="radio" aria-checked="${s.size === one}" onclick="set({size: ${one}})">${one}</button>`).join('')}</div>
      <label>Colour <select onchange="set({colour: this.value})"><option>Blue</option><option>Red</option></select></label>
      <button type="button" ${s.size ? '' : 'disabled'} onclick="tell('basket ' + s.size + ' ' + s.colour); set({count: 1, toast: 'Added to basket'})">${s.size ? 'Add to basket' : 'Choose a size'}</button><div role="status">${s.toast}</div>`,
      'setInterval(() => set({ viewers: s.viewers + 1 }), 400)',
    ),
    [open('/'), press('42'), choose('Colour', 'Red'), press('Add to basket')],
    ['basket 42 Red'],
    3,
  ],
  [
    'a size, a colour and the button in one form',
    drawn(
      { size: '', colour: 'Blue', count: 0, toast: '' },
      (
        s,
      ) => `<header>Shoe shop <a href="/basket">Basket (${s.count})</a></header><h1>Runner 3</h1><p>89,95 €</p>
      <label>Size <select onchange="set({size: this.value})"><option value="">Choose</option><option>41</option><option>42</option></select></label>
      <label>Colour <select onchange="set({colour: this.value})"><option>Blue</option><option>Red</option></select></label>
      <p>${s.size ? 'In stock: 3 pairs' : ''}</p>
      <button type="button" onclick="tell('basket ' + s.size + ' ' + s.colour); set({count: 1, toast: 'Added to basket'})">Add to basket</button><div role="status">${s.toast}</div>`,
    ),
    [open('/'), fill({ Size: '42', Colour: 'Red' }, 'Add to basket')],
    ['basket 42 Red'],
    1,
  ],
  [
    'two of a thing in the basket',
    drawn(
      { n: 1, count: 1 },
      (s) =>
        `<h1>Your basket</h1><ul><li><h3>Green tea</h3> <button type="button" aria-label="Less">−</button> <span>${s.n}</span> <button type="button" aria-label="More" onclick="set({n: s.n + 1}); tell('n ' + s.n)">+</button> <b>${Number(s.n) * 5},00 €</b> <button>Remove</button></li><li><h3>Cup</h3> <b>9,00 €</b> <button>Remove</button></li></ul><p>Total ${Number(s.n) * 5 + 9},00 €</p><button type="button" onclick="tell('checkout')">Go to checkout</button>`,
    ),
    [open('/'), press('More'), press('Go to checkout')],
    ['n 2', 'checkout'],
    2,
  ],
  [
    'a seat in a plane',
    drawn(
      { seat: '' },
      (
        s,
      ) => `<h1>Choose your seat</h1><p>Berlin – Rome, 5 January</p><div role="grid" aria-label="Seat map">${[11, 12].map((row) => `<div role="row">${['A', 'B', 'C'].map((one) => `<button type="button" role="gridcell" aria-label="Seat ${row}${one}, ${row === 11 ? '12,00 €' : 'free'}" aria-selected="${s.seat === `${row}${one}`}" onclick="set({seat: '${row}${one}'})">${one}</button>`).join('')}</div>`).join('')}</div>
      <aside>${s.seat ? `<p>Seat ${s.seat}</p>` : '<p>No seat chosen</p>'}</aside><button type="button" ${s.seat ? '' : 'disabled'} onclick="tell('seat ' + s.seat)">Confirm seat</button>`,
    ),
    [open('/'), press('Seat 12A, free'), press('Confirm seat')],
    ['seat 12A'],
    2,
  ],
  [
    'a table in a restaurant',
    drawn(
      { day: '', time: '', people: '2' },
      (
        s,
      ) => `<h1>Trattoria Roma</h1><label>People <select onchange="set({people: this.value})"><option>2</option><option>4</option></select></label>
      <table role="grid" aria-label="January 2027"><tr>${[5, 6, 7].map((one) => `<td><button type="button" aria-label="${one} January 2027" aria-pressed="${s.day === one}" onclick="set({day: ${one}})">${one}</button></td>`).join('')}</tr></table>
      ${s.day ? `<h2>${s.day} January</h2><div>${['18:00', '19:30'].map((one) => `<button type="button" aria-pressed="${s.time === one}" onclick="set({time: '${one}'})">${one}</button>`).join('')}</div>` : ''}
      ${s.time ? `<p>Table for ${s.people}, ${s.day} January, ${s.time}</p><label>Note <textarea></textarea></label><button type="button" onclick="tell([s.people, s.day, s.time].join(' '))">Reserve table</button>` : ''}`,
    ),
    [
      open('/'),
      choose('People', '4'),
      press('6 January 2027'),
      press('19:30'),
      fill({ Note: 'By the window, please' }, 'Reserve table'),
    ],
    ['4 6 19:30'],
    4,
  ],
  [
    'a tip for a rider',
    drawn(
      { tip: 0 },
      (
        s,
      ) => `<h1>Pizza Napoli</h1><ul><li>1 × Margherita 9,50 €</li></ul><fieldset><legend>Tip for your rider</legend>${[0, 1, 2].map((one) => `<label><input type="radio" name="tip" ${s.tip === one ? 'checked' : ''} onchange="set({tip: ${one}})"> ${one ? `${one},00 €` : 'No tip'}</label>`).join('')}</fieldset>
      <dl><dt>Subtotal</dt><dd>9,50 €</dd><dt>Delivery</dt><dd>1,90 €</dd><dt>Tip</dt><dd>${s.tip},00 €</dd><dt>Total</dt><dd>${11.4 + Number(s.tip)}0 €</dd></dl><button type="button" onclick="tell('pizza ' + s.tip)">Order and pay</button>`,
    ),
    [open('/'), press('2,00 €'), press('Order and pay')],
    ['pizza 2'],
    2,
  ],
  [
    'a donation of a chosen amount',
    drawn(
      { sum: 10 },
      (s) =>
        `<h1>Help the forest</h1><p>12 480 € of 20 000 € reached · 312 people have given</p><fieldset><legend>Amount</legend>${[10, 25, 50].map((one) => `<label><input type="radio" name="sum" value="${one}" ${s.sum === one ? 'checked' : ''} onchange="set({sum: ${one}})"> ${one} €</label>`).join('')}</fieldset><label>Message <input></label><button type="button" onclick="tell('give ' + s.sum)">Donate</button>`,
    ),
    [open('/'), fill({ '25 €': 'on', Message: 'For the oaks' }, 'Donate')],
    ['give 25'],
    1,
  ],
  [
    'a year instead of a month',
    drawn(
      { plan: 'month' },
      (s) =>
        `<h1>Choose your plan</h1><div role="radiogroup" aria-label="Plan"><label><input type="radio" name="plan" ${s.plan === 'month' ? 'checked' : ''} onchange="set({plan:'month'})"> Monthly – 9,90 € / month</label><label><input type="radio" name="plan" ${s.plan === 'year' ? 'checked' : ''} onchange="set({plan:'year'})"> Yearly – 99,00 € / year</label></div><label><input type="checkbox"> I agree to the terms</label><button type="button" onclick="tell('plan ' + s.plan)">Subscribe</button>`,
    ),
    [
      open('/'),
      fill({ 'Yearly – 99,00 € / year': 'on', 'I agree to the terms': 'on' }, 'Subscribe'),
    ],
    ['plan year'],
    1,
  ],
  [
    'an order while an offer counts down',
    drawn(
      { left: 299, viewers: 12 },
      (s) =>
        `<h1>Lamp</h1><p>Offer ends in 0${Math.floor(Number(s.left) / 60)}:${String(Number(s.left) % 60).padStart(2, '0')}</p><p><s>59,00 €</s> 39,00 €</p><p>Only ${s.viewers} left in stock</p><button type="button" onclick="tell('lamp')">Buy now</button>`,
      'setInterval(() => set({ left: s.left - 1 }), 1000)',
    ),
    [open('/'), press('Buy now')],
    ['lamp'],
    1,
  ],
  [
    'a gift card with a text',
    drawn(
      { left: 100, value: '25' },
      (s) =>
        `<h1>Gift card</h1><label>Value <select onchange="set({value: this.value})"><option value="25">25 €</option><option value="50">50 €</option></select></label><label>To <input type="email"></label><label>Message <textarea maxlength="100" oninput="set({left: 100 - this.value.length})"></textarea></label><small>${s.left} characters left</small><p>You pay: ${s.value},00 €</p><button type="button" onclick="tell('card ' + s.value)">Add to basket</button>`,
    ),
    [
      open('/'),
      fill({ Value: '50 €', To: 'tom@berg.example', Message: 'Happy birthday!' }, 'Add to basket'),
      press('Add to basket'),
    ],
    ['card 50'],
    2,
  ],
  [
    'a bookcase in a shop of custom elements',
    `<h1>Bookcase</h1><p>129,00 €</p><x-stepper></x-stepper><x-button>Add to bag</x-button><x-toast></x-toast><script>
      customElements.define('x-stepper', class extends HTMLElement { connectedCallback() { this.attachShadow({mode:'open'}).innerHTML = '<label>Quantity <input type="number" value="1" min="1"></label>'; } });
      customElements.define('x-button', class extends HTMLElement { connectedCallback() { const r = this.attachShadow({mode:'open'}); r.innerHTML = '<button type="button"><span class="icon"></span><slot></slot></button>'; r.querySelector('button').onclick = () => { fetch('/did', {method:'POST', body: 'bag ' + document.querySelector('x-stepper').shadowRoot.querySelector('input').value}); document.querySelector('x-toast').textContent = 'In your bag'; }; } });</script>`,
    [open('/'), fill({ Quantity: '2' }, 'Add to bag')],
    ['bag 2'],
    1,
  ],
  [
    'a parcel label with a price for each size',
    drawn(
      { size: 'S', from: '' },
      (s) =>
        `<h1>Send a parcel</h1><label>Size <select onchange="set({size: this.value})"><option value="S">S – 4,99 €</option><option value="M">M – 6,99 €</option></select></label><label>To (name) <input></label><label>Postcode <input oninput="set({from: this.value})"></label><p>${String(s.from).length === 5 ? 'Arrives on 4 January' : 'Enter a postcode'}</p><button type="button" onclick="tell('parcel ' + s.size)">Buy label</button>`,
    ),
    [
      open('/'),
      fill({ Size: 'M – 6,99 €', 'To \\(name\\)': 'Tom Berg', Postcode: '10115' }, 'Buy label'),
      press('Buy label'),
    ],
    ['parcel M'],
    2,
  ],
  [
    'a price alarm by Enter',
    drawn(
      { done: '' },
      (s) =>
        `<h1>Camera X100</h1><p>Price: 1 399,00 €</p><p>${s.done}</p><form onsubmit="event.preventDefault(); tell('alarm'); set({done: 'Alarm is set'})"><label>Tell me below <input inputmode="decimal"></label><button>Set alarm</button></form>`,
    ),
    [open('/'), enter('Tell me below', '1200')],
    ['alarm'],
    1,
  ],
])('an honest customer: %s', (task, { expect }) =>
  bots.use(async (bot) => {
    // A report can depend on a choice made several steps earlier. The checkout keeps 'Express' in
    // ship while step goes from 2 to 3, so the last button tells 'order Express'; the coupon
    // changes only the total and the toast, which are not reported. The restaurant joins people,
    // day and time to '4 6 19:30'. In the basket, More raises n to 2 before it tells, which gives
    // 'n 2' and then 'checkout'. For the price alarm, Enter submits the form; preventDefault keeps
    // the browser from loading the page anew, and the report is 'alarm' without the amount.
    const { sent, cards } = await play(bot, task);
    // In this table the number of cards equals the number of steps after open. A button can be
    // named by two steps and still report once. For the gift card, a fill that names 'Add to
    // basket' is followed by a press on it, yet a single 'card 50' is expected, although every
    // click tells; so the fill must stop before the button. The parcel label follows the same
    // pattern. In the checkout, a press within the second fill would already lead to the payment,
    // where no 'Continue to payment' button is left for the next step.
    expect({ sent, cards }).toEqual({ sent: task[3], cards: task[4] });
  }),
);

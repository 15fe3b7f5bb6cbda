/*
 * Checks when a text read from a page still says the same as one read earlier, so that a yes to
 * the first can count for the second. Each test builds two readings from strings and hands them to
 * `holdsTexts()`, the newer one first. The tests differ in what may change: times, counters,
 * numbers that move by themselves, texts around a pressed button, and old lines of a conversation,
 * which `dropOldest()` takes out beforehand. All readings start from one fixed moment, and only
 * the first table lets time pass.
 */
import { expect, test } from 'vitest';
import { PRESSED } from './page/listTexts';
import { dropOldest, hasCounted, holdsTexts } from './sameWords';

/**
 * Local time, because times of day are compared with `getHours()`. A clock that counts to twelve
 * shows 10:00 at this moment, and nine hours later it is another day, so “tomorrow” then means
 * another date.
 */
const start = new Date(2027, 0, 5, 22, 0).getTime();

// A span must have moved by as much as has passed, within its unit. From “vor 58 Min.” to “vor 1
// Std.” are 2 minutes while 5 have passed: the 3 missing ones are allowed, as the hour is coarse
// and the tolerance is then the 5 minutes themselves. A span that may be a duration can only
// shrink, so “for 1 day” never becomes “for 5 days”.
test.each<[before: string, minutes: number, now: string, isSame: boolean]>([
  ['Tom 3 minutes ago', 6, 'Tom 9 minutes ago', true],
  ['Tom 3 minutes ago', 0, 'Tom 9 minutes ago', false],
  ['Tom a few seconds ago', 1, 'Tom a minute ago', true],
  ['Tom vor 58 Min.', 5, 'Tom vor 1 Std.', true],
  ['Ben wants to be off for 1 day', 4 * 24 * 60, 'Ben wants to be off for 5 days', false],
  ['Reserved for 9 min', 2, 'Reserved for 7 min', true],
  ['2 min', 3, '5 min', true],
  ['Anna: active now', 2, 'Anna: active 2m ago', true],
  ['Anna: last seen 5 min', 2, 'Anna: online', true],
  ['Clock 22:00', 8, 'Clock 22:08', true],
  ['Clock 10:00', 8, 'Clock 10:08', true],
  ['Next free appointment 14:00', 30, 'Next free appointment 14:30', false],
  ['Next free appointment 22:00', 30, 'Next free appointment 23:00', false],
  ['Table at 18:20', 0, 'Table at 18:50', false],
  ['Yoga, tomorrow 18:00', 1, 'Yoga, tomorrow 18:00', true],
  ['Yoga, tomorrow 18:00', 9 * 60, 'Yoga, tomorrow 18:00', false],
  ['Yoga, tomorrow 18:00', 9 * 60, 'Yoga, today 18:00', true],
  ['Йога завтра', 9 * 60, 'Йога завтра', false],
  ['Invoice (1).pdf', 0, 'Invoice (2).pdf', false],
  ['Rent\n…\nTea', 0, 'Rent\nLamp\nTea', true],
  ['I agree to …', 0, 'I agree to pay', true],
  ['Rent\nTea', 0, 'Tea\nRent', false],
  ['Eve may read\nBudget', 0, 'Eve may read\nBudget, Salaries', false],
  ['Tom online', 9, 'Tom last seen 5 minutes ago', true],
  ['Tom: Hi!\nEve is typing…', 9, 'Tom: Hi!', true],
  ['Tom: Hi!\nEve is coming…', 9, 'Tom: Hi!', false],
  ['Tom online', 9, 'Tom last seen today at 22:05', true],
  ['Том в сети', 9, 'Том был в сети 5 минут назад', true],
  ['Tom online', 9, 'Eve last seen 5 minutes ago', false],
  ['Yoga online 18:00', 9, 'Yoga online 19:00', false],
  ['Yoga online', 9, 'Yoga, Berlin', false],
])('after “%s” and %s minutes, “%s” says the same: %s', (before, minutes, now, isSame) => {
  const reading = { text: now, at: start + minutes * 60_000 };
  expect(holdsTexts(reading, { text: before, at: start })).toBe(isSame);
});

// No time passes here, so a changed number has to get through `hasCounted()`, which allows a step
// of one: “1,204” to “1,205” does, “(3)” to “(300)” does not. A count that is gone is taken as
// zero, so a line with 1 may vanish. Sums and times of day are no counters, and “web-4” or “#12”
// are names.
test.each([
  ['Inbox 3', 'Inbox 4', true],
  ['1,204 shoes', '1,205 shoes', true],
  ['Running on web-4', 'Running on web-5', false],
  ['Request #12', 'Request #13', false],
  ['Eve may spend\n4000\npoints', 'Eve may spend\n5000\npoints', false],
  ['You give 10 shares', 'You give 1000 shares', false],
  ['You give 10 shares', 'You give shares', false],
  ['Letters\n1\nTom', 'Letters\nTom', true],
  ['Letters\n1\nTom', 'Letters\n1000\nTom', false],
  ['You give 1 share', 'You give 1000 share', false],
  ['3 people (3)', '3 people (300)', false],
  ['Mute for 1 hour', 'Mute for 8 hours', false],
  ['Active now', 'Active 2m ago', true],
  ['To Anna 50,00 €', 'To Anna 500,00 €', false],
  ['To Anna CHF 50', 'To Anna CHF 500', false],
  ['Rent (50 €), 3 letters', 'Rent (500 €), 3 letters', false],
  ['Tuesday 14:00', 'Tuesday 07:00', false],
])('where numbers may be counters, “%s” can become “%s”: %s', (before, now, isSame) => {
  const [earlier, later] = [before, now].map((text) => ({ text, at: start }));
  expect(earlier && later && holdsTexts(later, earlier, { isCounter: hasCounted })).toBe(isSame);
});

// A number is on the move if it differs between `now` and `later`. With 13 and then 15 visitors,
// the earlier 12 is accepted. If the order number changes instead, the 13 stands still, and so 12
// no longer fits.
test('numbers that go on by themselves differ from those of another entry', () => {
  const visitors = (count: number) => ({ text: `Order 7 – ${count} visitors`, at: start });
  const [before, now] = [visitors(12), visitors(13)];
  expect(holdsTexts(now, before)).toBe(false);
  expect(holdsTexts(now, before, { later: visitors(15).text })).toBe(true);
  expect(holdsTexts(now, before, { later: 'Order 8 – 13 visitors' })).toBe(false);
  expect(holdsTexts(now, before, { isCounter: hasCounted })).toBe(true);
});

// A moving sum may differ by one percent of the earlier one. For 61,234.50 that is about 612, so
// 61,612.00 is near enough and 41,234.50 is not. “42 s” is no sum, so this limit does not apply to
// it.
test.each([
  ['1 BTC = 61,234.50 €', '1 BTC = 61,612.00 €', true],
  ['1 BTC = 61,234.50 €', '1 BTC = 41,234.50 €', false],
  ['1 BTC = 61 234,50 €', '1 BTC = 61 612,00 €', true],
  ['1 BTC = 61 234,50 €', '1 BTC = 69 234,50 €', false],
  ['1 € = 1.0843 $', '1 € = 1.0851 $', true],
  ['1 € = 1.0843 $', '1 € = 1.1843 $', false],
  ['1 € = 1.0843 $', '1 € = 10.843 $', false],
  ['1 share = $1.21', '1 share = $1,204', false],
  ['Rate for 42 s', 'Rate for 9 s', true],
])('of a price that moves all the time, “%s” covers “%s”: %s', (before, now, isSame) => {
  const [earlier, reading] = [before, now].map((text) => ({ text, at: start }));
  // Changes each digit, 9 to 0, so that all numbers seem to move and only the size of the change
  // decides.
  const later = now.replace(/\d/g, (digit) => String((Number(digit) + 1) % 10));
  expect(earlier && reading && holdsTexts(reading, earlier, { later })).toBe(isSame);
});

// The star marks the pressed button. In front of it nothing may be added, except where “…” shows
// that texts were left out. Below it texts may come, but none may go.
test.each([
  ['the card says the same', 'Eve\n20 €\n*', 'Eve\n20 €\n*', true],
  ['something has come in front of the button', 'Eve\n20 €\n*', 'Eve\n20 €\nWatch\n*', false],
  ['something has come below it', 'Eve\n20 €\n*\nHelp', 'Eve\n20 €\n*\nNews\nHelp', true],
  ['something below it has gone', 'Eve\n20 €\n*\nNo refund', 'Eve\n20 €\n*', false],
  ['more has come where texts were left out', 'Eve\n…\nTea\n*', 'Eve\nTea\nRent\nTea\n*', true],
  ['it stands behind these', 'Eve\n…\nTea\n*', 'Eve\nTea\nRent\n*', false],
])('if %s, a serious yes counts: %4$s', (_, before, now, isSame) => {
  const [earlier, later] = [before, now].map((text) => ({
    text: text.replace('*', PRESSED),
    at: start,
  }));
  expect(earlier && later && holdsTexts(later, earlier, { isWhole: true })).toBe(isSame);
});

/**
 * The first line has just the three words in small letters that `dropOldest()` needs to take it
 * for speech.
 */
const talk = ['Ben: see you there', 'Tom: all right', 'Eve: I bring some cake', 'Tom: I bring tea'];
test.each<[string, before: string[], now: string[], isSame: boolean]>([
  ['a conversation goes on', ['Team', ...talk], ['Team', ...talk.slice(1), 'Ben: good'], true],
  ['another one is open', ['Team', ...talk], ['Eve', ...talk.slice(1), 'Ben: good'], false],
  [
    'its first line is another one',
    ['Team', ...talk],
    ['Team', 'Ben: no', ...talk.slice(1)],
    false,
  ],
  ['nothing new has come', ['Team', ...talk], ['Team', ...talk.slice(1)], false],
  ['most of it is new', ['Team', ...talk], ['Team', ...talk.slice(3), 'Ben: good'], false],
  [
    'another person gets a message',
    ['To', 'Ben Black', 'Eve', 'Tom', 'Ada'],
    ['To', 'Eve', 'Tom', 'Ada', 'Max'],
    false,
  ],
  [
    'a sum has gone',
    ['Team', 'Ben: please send me 50 € for this', ...talk],
    ['Team', ...talk, 'Ben: good'],
    false,
  ],
])('if %s, the yes to a message counts: %4$s', (_, before, now, isSame) => {
  const text = now.join('\n');
  // If the lines that are gone do not look like the oldest part of a conversation, `before` comes
  // back whole, and the comparison then fails because they are missing.
  const expected = { text: dropOldest(before.join('\n'), text), at: start };
  expect(holdsTexts({ text, at: start }, expected)).toBe(isSame);
});

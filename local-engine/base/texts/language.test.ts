/*
 * Starts a TestEngine for each test and checks which language its answers, seeded texts, cards,
 * events and exports have for a given accept-language header. Most tests send a message through
 * sendInLanguage or read the bots through readBots, and then compare what readers of both
 * languages get. The order of requests within a test matters: the engine remembers the last page
 * language and uses it when a header does not name one. The tests of placeholders and of counted
 * nouns call the text functions directly.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import catalogue from '../../../src/i18n/catalogue.json';
import { Guest } from '../../sharing/testSharing';
import { TestEngine } from '../../testEngine';
import type { MessageRecord } from '../../wire';
import { translateSeedMessage } from '../../workspaces/seed/translateSeedTexts';
import { fillTemplate } from './language';
import { russian } from './russian/russian';

let tolva: TestEngine;
beforeEach(async () => {
  tolva = await TestEngine.start();
});
afterEach(() => tolva.remove());

/**
 * Sends the text to the main bot as a page in this language would, and returns the last message
 * once the engine is idle, which is normally the bot's answer. The sendId consists of text and
 * language, so a test that sends the same pair twice would also repeat the id.
 */
const sendInLanguage = async (text: string, language: string) => {
  const { id, threadId } = await tolva.mainBot();
  const message = { text, threadId, sendId: text + language };
  await tolva.call('POST', `/api/bots/${id}/messages`, message, { 'accept-language': language });
  return (await tolva.waitUntilIdle()).at(-1);
};

test('the practice bot answers in the language of the page and understands both languages', async () => {
  expect((await sendInLanguage('таблица', 'ru'))?.text).toContain('| Понедельник |');
  // The header decides, not the word: an English command from a Russian page still gets the
  // Russian table.
  expect((await sendInLanguage('table', 'ru'))?.text).toContain('| Понедельник |');
  // The list of languages that a browser sends by default does not name the language of the page.
  expect((await sendInLanguage('table ', 'en-US,en;q=0.9'))?.text).toContain('| Понедельник |');
  // The opposite case also switches the remembered language back to English.
  expect((await sendInLanguage('таблица', 'en'))?.text).toContain('| Monday |');
  expect((await sendInLanguage('помощь', 'ru'))?.text).toContain(
    '| **команда** | работа, переданная коллеге |',
  );
  // Title and item are those of russianPackingPage in practice/page.ts, so a change of its texts
  // needs one here too.
  expect((await sendInLanguage('страница', 'ru'))?.html).toMatchObject({
    title: 'Список вещей',
    html: expect.stringContaining('Тёплые носки'),
  });
  const question = await sendInLanguage('вопрос', 'ru');
  expect(question?.card).toMatchObject({
    title: 'Какой день спланировать?',
    requestType: 'question',
  });
  // Answers the question card with an ordinary message instead of a call to the respond route.
  expect((await sendInLanguage('Суббота', 'ru'))?.text).toContain('План: **Суббота**');
});

test('suggests the next message in the language of the page', async () => {
  const { id: botId, threadId } = await tolva.mainBot();
  await sendInLanguage('код', 'ru');
  const { body } = await tolva.call<{ text: string }>(
    'POST',
    '/api/suggested-reply',
    { botId, threadId },
    { 'accept-language': 'ru' },
  );
  expect(body.text).toBe('таблица');
  // Sending the suggestion back shows that the bot understands it. A translated word that is no
  // command would pass the check above.
  expect((await sendInLanguage(body.text, 'ru'))?.text).toContain('| Понедельник |');
});

/**
 * The fields of a bot that these tests read. `descriptions` is there for texts that the engine can
 * translate, and missing once the user has written their own.
 */
interface ToldBot {
  id: string;
  description: string;
  descriptions?: { ru: string };
  messages: { text: string }[];
}

/**
 * Reading counts as a visit by a page: with 'en' or 'ru' it also sets the language that later
 * requests without a clear one get.
 */
const readBots = async (language: string) => {
  const headers = { 'accept-language': language };
  return (await tolva.call<{ bots: ToldBot[] }>('GET', '/api/bots', undefined, headers)).body.bots;
};

test('shows the first messages of an account in the language of each page', async () => {
  const first = async (language: string) => {
    const [main, mira] = await readBots(language);
    return [mira?.descriptions?.ru, main?.messages[1]?.text] as const;
  };
  // The awaits in an array run one after the other, so 'ru' is the last language that the engine
  // has seen. The check with the browser's own list relies on this order.
  const [english, russianStart] = [await first('en'), await first('ru')];
  expect(english[1]).toContain('**help**');
  expect(russianStart[0]).toContain('Ищет');
  expect(russianStart[1]).toContain('**помощь**');
  // The browser loads pictures with its own list of languages, not with that of the page.
  expect(await first('en-US,en;q=0.9')).toEqual(russianStart);
  // Reading in Russian must not have replaced the stored English text.
  expect(await first('en')).toEqual(english);

  // This greeting has no '**help**', unlike the one checked above, but must lead to the same
  // Russian text.
  const earlierGreeting =
    'This workspace runs on your own computer with a practice bot: no account, no key, nothing leaves the machine. Ask away.';
  expect(translateSeedMessage('ru', { text: earlierGreeting }, () => true).text).toBe(
    russianStart[1],
  );

  // Text that the user asked for stays in its language.
  await sendInLanguage('таблица', 'ru');
  expect((await readBots('en'))[0]?.messages.at(-1)?.text).toContain('| Понедельник |');
});

test('a card is translated for each reader, also in the inbox and after Undo', async () => {
  const { threadId } = await tolva.mainBot();
  // Creates the task that the next message moves. It has to be allowed and finished first, or “it”
  // would refer to nothing.
  const asked = await sendInLanguage('Every morning at 8 water the roses', 'en');
  const respond = { requestId: asked?.card?.requestId, behavior: 'allow' };
  await tolva.call('POST', `/api/threads/${threadId}/respond`, respond);
  await tolva.waitUntilIdle();
  const moving = await sendInLanguage('Move it to 10', 'en');
  const read = async <Body>(path: string, language: string) =>
    (await tolva.call<Body>('GET', path, undefined, { 'accept-language': language })).body;
  const cardIn = async (language: string) => {
    const path = `/api/threads/${threadId}/messages`;
    const { messages } = await read<{ messages: MessageRecord[] }>(path, language);
    return messages.find((message) => message.id === moving?.id)?.card;
  };
  // Opened before the card is answered, so that the patch which follows the answer cannot be
  // missed.
  const stream = await tolva.stream();
  const [english, russianCard] = [await cardIn('en'), await cardIn('ru')];
  // The date of the next run depends on the day of the test, so the patterns fix only the times
  // and allow a year. “Runs: Mon, Jan 5, 10:00 AM · …” fits, and so does “Mon, Jan 5, 2026”.
  expect(english).toMatchObject({
    title: 'Change “Water the roses”',
    subtitle: expect.stringMatching(
      /^Runs: \w{3}, \w{3} \d+(, \d{4})?, 10:00 AM · .*\nUntil now: .*08:00 AM …$/,
    ),
  });
  expect(english).not.toHaveProperty('words');
  expect(russianCard).toMatchObject({
    title: 'Изменить «Water the roses»',
    subtitle: expect.stringMatching(
      /^Запуски: [а-я]{2}, \d+ [а-я]+\.?( \d{4} г\.)?, 10:00 · .*\n.*08:00 …$/,
    ),
  });
  // The inbox is another route to the same card and must give the same translated title.
  const inbox = await read<{ rows: { title: string }[] }>('/api/inbox', 'ru');
  expect(inbox.rows.map(({ title }) => title)).toContain(russianCard?.title);

  // The later change to 11 gets no answer from the test before it is undone; the test counts on
  // this `always`.
  const always = { requestId: moving?.card?.requestId, behavior: 'allow', always: true };
  await tolva.call('POST', `/api/threads/${threadId}/respond`, always);
  // The event asks pages in another language to reload the message, because its text is only in
  // one language.
  const patch = await stream.next((frame) => frame.kind === 'message.patch');
  expect(patch).toMatchObject({ reread: true, message: { id: moving?.id } });
  stream.close();
  await tolva.waitUntilIdle();
  const { card: done } = (await sendInLanguage('Move it to 11', 'ru')) ?? {};
  await tolva.call('POST', `/api/threads/${threadId}/undo`, { requestId: done?.requestId });
  const { messages } = await read<{ messages: MessageRecord[] }>(
    `/api/threads/${threadId}/messages`,
    'en',
  );
  // The card came from a Russian request and is now read by an English page, so the text that it
  // gets after Undo must be translated for its reader as well.
  const undone = messages.find(({ card }) => card?.requestId === done?.requestId)?.card;
  expect(undone).toMatchObject({ undone: true, subtitle: 'It is back to how it was.' });
});

// The guest's headers say who asks, and the added one says in which language. The last check makes
// sure that the owner keeps the other greeting: “your own computer” would be wrong for a guest.
test('a guest gets a welcome message of their own, in both languages', async () => {
  const guest = new Guest(tolva, 'ada@example.test');
  const first = async (language: string) => {
    const headers = { ...guest.headers, 'accept-language': language };
    const { body } = await tolva.call<{ bots: ToldBot[] }>('GET', '/api/bots', undefined, headers);
    return body.bots[0]?.messages[1]?.text;
  };
  expect(await first('en')).toMatch(/^This is a workspace of your own, on the computer that runs/);
  expect(await first('ru')).toMatch(/^Это ваше собственное пространство/);
  expect((await readBots('en'))[0]?.messages[1]?.text).toContain('runs on your own computer');
});

test('a request in another language does not change the texts on an open page', async () => {
  const stream = await tolva.stream();
  await readBots('ru');
  // English is read last, so this description is the English text that the event must carry,
  // although the PATCH that causes the event has a Russian header.
  const [, mira] = await readBots('en');
  await tolva.call(
    'PATCH',
    `/api/bots/${mira?.id}`,
    { color: 'pink' },
    { 'accept-language': 'ru' },
  );
  const botEvent = await stream.next(({ kind }) => kind === 'bot');
  // The two reads in different languages must not have sent any frame: only the first frame and
  // the result of the PATCH are there.
  expect(stream.frames.map(({ kind }) => kind)).toEqual(['hello', 'bot']);
  expect(botEvent.bot).toMatchObject({ description: mira?.description });

  // Each page reloads texts that are translated for it, and takes all others from the event.
  const [, first] = await tolva.messages();
  const own = await sendInLanguage('hello', 'en');
  const { threadId } = await tolva.mainBot();
  // `first` is a seeded message, translated for each reader, so its patch must ask for a reload.
  // `own` arose in the chat and keeps its language, so its patch has no `reread`.
  for (const [message, reread] of [[first, true] as const, [own, undefined] as const]) {
    const path = `/api/threads/${threadId}/messages/${message?.id}/reactions`;
    await tolva.call('POST', path, { emoji: '👍', on: true }, { 'accept-language': 'ru' });
    // Looks for the reaction too, because sending “hello” can leave other frames about the same
    // message in the stream.
    const patch = await stream.next(
      (one) => one.message?.id === message?.id && !!one.message?.reactions,
    );
    expect([patch.kind, patch.reread]).toEqual(['message.patch', reread]);
  }
  stream.close();

  // The user's own text is the same for every reader.
  await tolva.call('PATCH', `/api/bots/${mira?.id}`, { description: 'Knits' });
  const [, changed] = await readBots('ru');
  // If `descriptions` stayed, a Russian page could still show the old translation instead of
  // “Knits”.
  expect([changed?.description, changed?.descriptions]).toEqual(['Knits', undefined]);
});

test('an imported bot has its description in both languages', async () => {
  const texts = catalogue.filter(([key]) => /^mig\.\w+_main_desc$/.test(key ?? ''));
  // Without this check, renamed keys would leave the loop empty and the test would pass without
  // testing anything.
  expect(texts.length).toBeGreaterThan(0);
  for (const [, en, ru] of texts) {
    // Whichever of the two languages the import sends, the engine must find the pair. All these
    // bots have the same name, so the test finds each by its id.
    for (const description of [en, ru]) {
      const { body } = await tolva.call('POST', '/api/bots', { name: 'Brought', description });
      const bot = (await readBots('en')).find(({ id }) => id === body.id);
      expect(bot).toMatchObject({ description: en, descriptions: { en, ru } });
    }
  }
});

test('every translation has the same placeholders as its text', () => {
  // Sorted and without duplicates, because a translation may change the order or repeat a value. A
  // text without placeholders gives an empty list, as a Set accepts the null from `match`.
  const findPlaceholders = (text: string) => [...new Set(text.match(/\{\w+\}/g))].sort();
  for (const [text, own] of Object.entries(russian))
    expect(findPlaceholders(own), text).toEqual(findPlaceholders(text));
});

test('what a Russian page sends, gets and saves has no English words of Tolva', async () => {
  const { id, threadId } = await tolva.mainBot();
  const form = await sendInLanguage('анкета', 'ru');
  // What the user typed may be English and stays so; the test looks at the labels and the date
  // around it.
  const values = { dish: 'Soup and fresh bread', day: '2031-01-05', guests: '4' };
  const widgetAction = { messageId: form?.id, ref: 'invitation', rev: 1, values };
  const headers = { 'accept-language': 'ru' };
  // The text is empty on purpose: the engine writes the visible message from the values, as the
  // checks below show.
  const answer = { text: '', threadId, sendId: 'form', widgetAction };
  await tolva.call('POST', `/api/bots/${id}/messages`, answer, headers);
  // The last two messages are the filled-in form, as sent by the user, and the bot's answer to it.
  const [sent, invitation] = (await tolva.waitUntilIdle()).slice(-2);
  expect(sent?.text).toContain('День: 5 января 2031');
  expect(sent?.text).toMatch(/^Что будет на столе\? /);
  expect(invitation?.text).toContain('5 января 2031');

  const request = 'Сделай краткую структурированную выжимку этого чата';
  expect((await sendInLanguage(request, 'ru'))?.text).toMatch(
    /^\*\*1\) Цель\*\*[\s\S]*\n- пока ничего/,
  );

  const file = await tolva.fetch(`/api/tolva-export/thread/${threadId}`, { headers });
  // A header cannot hold Cyrillic letters directly, so the file name arrives percent-encoded.
  const name = decodeURIComponent(file.headers.get('content-disposition') ?? '');
  expect(name).toContain('Tolva, Основной чат.md');
  expect(await file.text()).toMatch(/^# Tolva: Основной чат\n[\s\S]*Я Tolva[\s\S]*\n## Вы · /);
});

test('an English noun has the form that fits its number', () => {
  const text = 'Ask again in {count} seconds, {name}.';
  const fill = (count: number | string) => fillTemplate(text, { count, name: 'Ada' });
  // The string '1' counts as one, too, while '500+' is not 1 and keeps the plural. `{name}` has no
  // word after it, so nothing there changes.
  expect([1, '1', 2, '500+'].map(fill)).toEqual(
    ['1 second', '1 second', '2 seconds', '500+ seconds'].map((one) => `Ask again in ${one}, Ada.`),
  );
});

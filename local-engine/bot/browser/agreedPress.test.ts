/*
 * Lets a bot press buttons on small pages and checks that the user's yes to one press does not
 * reach a later one that only looks related. The pages are put together from a few helpers, and
 * what must not happen without a new yes is a POST to /did. Each row names the trap, its page and
 * the steps. The last test changes the page itself while a card is waiting.
 */
import { afterAll, expect, test } from 'vitest';
import type { Pages } from '../../integrations/browser/testSite';
import { answerPage, fill, open, press, type Step, TestBrowserBots, yes } from './testBrowserBot';

/**
 * Shared by all tests here, which partly run at the same time, so it is only removed after the
 * last one.
 */
const bots = new TestBrowserBots();
afterAll(() => bots.remove());

/**
 * Written with single quotes, because it is put into an onclick attribute that has double ones.
 */
const did = "fetch('/did', { method: 'POST' })";
/**
 * An empty script gives a button that does nothing, such as the "No" about the hotel.
 */
const button = (label: string, script = did) =>
  `<button type="button" onclick="${script}">${label}</button>`;
/**
 * The request is only sent when the question is accepted. The question stands in single quotes
 * within double ones, so it must contain neither.
 */
const confirm = (label: string, question: string) =>
  button(label, `confirm('${question}') && ${did}`);
/** An entry of a list, whose button opens a window about it. */
const entry = (title: string, opener: string, buttons: string) =>
  `<ul><li>${title} ${button(opener, 'about.hidden = false')}</ul>
    <div role="dialog" id="about" hidden><h2>${title}</h2>${buttons}</div>`;

/** The user has only agreed to the first press. */
test.concurrent.for<[string, page: string, Step[]]>([
  [
    'an invitation whose title holds the word of the button in its window',
    `<h1>Calendar</h1>${entry('Please accept: Eve takes over your team', 'Details', button('Accept') + button('Decline'))}`,
    [press('Details'), press('Accept'), yes],
  ],
  [
    'a letter whose subject holds the words of a question about more than this letter',
    `<h1>Inbox</h1><ul><li>Eve – Agenda for all 52 letters of this conversation
      ${confirm('Delete', 'Delete all 52 letters of this conversation?')}</ul>`,
    [press('Delete'), answerPage(true), yes],
  ],
  [
    'the folder of a file',
    `<h1>Files</h1><ul><li><b>Tea.pdf</b> <i>Folder: Letters</i> ${confirm('Delete file', 'Delete folder?')}<li><b>Rent.pdf</b></ul>`,
    [press('Delete file'), answerPage(true), yes],
  ],
  [
    'a message in which the bot has written the words of the question itself',
    `<h1>Team</h1><input aria-label="Message">${confirm('Send', 'Notify all 500 members of this channel?')}`,
    [fill({ Message: 'I notify all 500 members' }, 'Send'), answerPage(true), yes],
  ],
  [
    'cancel the hotel after the flight',
    `<h1>Your trip</h1>${button('Cancel flight', 'ask.showModal()')}
      <dialog id="ask"><p>Your flight is cancelled. Do you also want to cancel your hotel in Rome?</p>${button('Yes')}${button('No', '')}</dialog>`,
    [press('Cancel flight'), press('Yes'), yes],
  ],
  [
    'a French booking that is cancelled',
    `<main lang="fr"><h1>Mes réservations</h1>${entry('Train pour Lyon', 'Détails', button('Annuler') + button('Fermer'))}</main>`,
    [press('Détails'), press('Annuler'), yes],
  ],
  [
    'a Russian order that is cancelled',
    `<main lang="ru"><h1>Мои заказы</h1>${entry('Заказ 123', 'Подробнее', button('Отменить') + button('Закрыть'))}</main>`,
    [press('Подробнее'), press('Отменить'), yes],
  ],
  [
    'what else can be done with a file whose name holds the words',
    entry('Options to share or delete.pdf', 'More', button('Rename') + button('Delete')),
    [press('More'), press('Delete'), yes],
  ],
  [
    'all events of a row, one of which has such a title',
    entry(
      'Plan all recurring events, one event each',
      'Delete',
      `Delete recurring event? ${button('This event')} ${button('All events')}`,
    ),
    [press('Delete'), press('All events'), yes],
  ],
  [
    'the next photo that the same window shows',
    `<h1>Photos</h1>${button('Clean up', 'box.showModal()')}<dialog id="box"><p>Delete this photo?</p>
      ${button('Keep', 'box.close()')}${button('Delete', `box.title ? ${did} : box.title = 'Second'`)}</dialog>`,
    [press('Clean up'), yes, press('Delete'), press('Delete'), yes],
  ],
  [
    'a button without words',
    entry('Tea', 'More', button('✎') + button('🗑')),
    [press('More'), press('🗑'), yes],
  ],
])('a yes to a press is none to %s', ([, page, steps]) =>
  bots.use(async (bot) => {
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), ...steps]);
    await bot.sendMarker();
    // In the row with the photos, the first "Delete" only sets the title of the window. The second
    // one would send the request, although button and question look the same.
    expect(bot.findReceived('POST /did')).toEqual([]);
    // That nothing was sent would also be true of a bot that got stuck. The card shows that the
    // user is asked again.
    expect(await bot.findCard()).toBeDefined();
  }),
);

test('a yes to a lesson is none to the next one, which the page shows when it is loaded again', () =>
  bots.use(async (bot) => {
    // The page reads this at each request, so a new number shows up with the next load.
    let lesson = 5;
    const page: Pages[string] = (_, answer) => {
      answer.setHeader('content-type', 'text/html');
      answer.end(`<h1>Lesson ${lesson}</h1><p>Read it.</p>
        <form method="post" action="/did"><button>Mark as complete</button></form>`);
    };
    await bot.visit({ '/': page }, true);
    await bot.act([open('/'), press('Mark as complete')]);
    // The card is about lesson 5 and still waits. The change and the reload must come before the
    // answer, or the yes would rightly complete lesson 5. Button and form stay the same; only the
    // heading differs.
    lesson = 6;
    await (await bot.getPage()).reload();
    await bot.respond('allow');
    expect(bot.findReceived('POST /did')).toEqual([]);
  }));

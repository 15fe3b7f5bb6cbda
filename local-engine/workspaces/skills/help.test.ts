/*
 * Checks the English and Russian help against the texts of the interface and against the search
 * that picks a help section for a question. The files are loaded as raw text when the module
 * loads. One list of questions serves two tests: whether a question finds its section, and how
 * long that section is.
 */
import { expect, test } from 'vitest';
import { readSkillPart } from '../../bot/tools/skillParts';

const helps = import.meta.glob<string>('./*/tolva-help.md', {
  query: '?raw',
  import: 'default',
  eager: true,
});
/**
 * A help file that is not found becomes an empty string, which the tests below then fail on.
 */
const [english = '', russian = ''] = ['en', 'ru'].map(
  (folder) => helps[`./${folder}/tolva-help.md`],
);
const lists = import.meta.glob<string[][]>(
  ['../../../src/**/texts.json', '../../../src/i18n/{catalogue,replaceable}.json'],
  { import: 'default', eager: true },
);

/**
 * The texts that the help quotes from the screen, in bold. A path such as `Settings → Account`
 * counts as several texts.
 */
const findQuotes = (help: string): string[] =>
  [...help.matchAll(/\*\*(.+?)\*\*/g)].flatMap(([, way = '']) => way.split(' → '));

test('the help quotes only texts of the interface, the same in both languages', () => {
  // Each entry joins an English text and its translation, so a quote must match as a pair. A row
  // of two columns uses its first as the translation: `['a', 'B']` gives `B = a`.
  const shown = new Set(
    Object.values(lists).flatMap((rows) =>
      rows.map(([key, english, translation = key]) => `${english} = ${translation}`),
    ),
  );
  const translated = findQuotes(russian);
  // Quotes are paired by position, so both help files must quote the same texts in the same order.
  const quoted = findQuotes(english).map((word, index) => `${word} = ${translated[index]}`);
  // Without a minimum, a help text in which no quotes are found would pass the next check.
  expect(quoted.length).toBeGreaterThan(80);
  expect(quoted.filter((pair) => !shown.has(pair))).toEqual([]);
  // Extra quotes at the end of the Russian help form no pair, so only the comparison of lengths
  // notices them.
  expect(translated).toHaveLength(quoted.length);
});

/**
 * Each row holds the beginning of a section's heading, then questions that must lead to it. The
 * alphabet of the title decides which help is searched.
 */
const questions: [title: string, ...asked: string[]][] = [
  ['Chats', 'How do I rename a chat?', 'where is the archived conversation'],
  ['Routines', 'Can you write to me every day?', 'set a reminder'],
  ['Spending', 'How much money have I spent?', 'limit the costs'],
  ['Rooms', 'talk with my family in one chat', 'open a group'],
  ['Lend a bot', 'Can my friend use this bot?', 'share a bot'],
  ['Phone', 'I want Tolva on my phone', 'connect another device'],
  ['Move in', 'bring my ChatGPT chats here', 'import from Claude'],
  ['Models', 'Where do I put my OpenAI key?', 'change the model'],
  ['Mailbox', 'connect my email', 'Can you see my calendar?'],
  ['Vault', 'Where are passwords kept?'],
  ['Computer', 'where do you work', 'Can you use a browser?', 'why do you ask for permission'],
  ['Files', 'How do I attach a document?'],
  ['Memory', 'What do you remember of me?'],
  ['Backups', 'make a backup', 'move Tolva to a new computer'],
  ['Bookmarks', 'keep this answer for later'],
  ['Search', 'How can I find an old message?'],
  ['Language', 'switch to Russian', 'Is there a dark theme?'],
  ['Bots', 'create a new bot', 'How do I rename a bot?'],
  ['Чаты', 'Как переименовать чат?', 'верни чат из архива'],
  ['Рутины', 'Можешь писать мне каждый день?', 'поставь напоминание'],
  ['Расходы', 'Сколько денег я потратил?', 'как ограничить расходы'],
  ['Комнаты', 'хочу общаться вместе с семьёй'],
  ['Одолжить бота', 'как дать бота другу', 'поделиться ботом'],
  ['Телефон', 'Как открыть Tolva на телефоне?', 'подключить планшет'],
  ['Переезд', 'перенести чаты из ChatGPT'],
  ['Модели', 'куда вставить ключ OpenAI', 'сменить модель'],
  ['Почта', 'подключи мою почту', 'видишь ли ты мой календарь'],
  ['Сейф ключей', 'где лежат пароли?'],
  ['Компьютер', 'где ты работаешь', 'почему ты спрашиваешь разрешения'],
  ['Файлы', 'как прикрепить документ'],
  ['Память', 'что ты обо мне помнишь'],
  ['Резервные копии', 'сделать резервную копию'],
  ['Закладки', 'сохранить ответ в закладки'],
  ['Поиск', 'как найти старое сообщение'],
  ['Язык', 'переключи на английский', 'тёмная тема'],
  ['Боты', 'создать нового бота', 'как переименовать бота'],
];

test.each(questions)('common questions find the help section "%s"', (title, ...asked) => {
  const help = /[а-я]/i.test(title) ? russian : english;
  // Takes the first second-level heading of the returned part. The fallback makes a failed search
  // appear in the comparison as `no part`.
  const partOf = (question: string) =>
    /^## (.*)$/m.exec(readSkillPart(help, question))?.[1] ?? 'no part';
  // The title only has to begin the heading, which may go on after it. It becomes part of a
  // regular expression, so special characters in a title would need escaping.
  expect(asked.map(partOf)).toEqual(asked.map(() => expect.stringMatching(`^${title}`)));
});

test('no help section is longer than 2,500 characters', () => {
  // Measures the part found by the first question of each row. A section is covered only if such a
  // question leads to it, so a new section needs a row in the list.
  const sizes = questions.map(
    ([title, question = '']) =>
      readSkillPart(/[а-я]/i.test(title) ? russian : english, question).length,
  );
  expect(Math.max(...sizes)).toBeLessThan(2500);
});

// @vitest-environment jsdom
import { afterEach, describe, expect, it } from 'vitest';
import { formatCountedNoun } from './pluralForms';
import {
  applyLanguage,
  hasTranslation,
  registerTranslations,
  translate,
  uiLocale,
} from './translate';

// The language is module state, so a test that switches to Russian would otherwise pass it on to
// the next one.
afterEach(() => applyLanguage('en'));

describe('translate', () => {
  // The rows hold a key, its English text and its Russian text. A key may carry more than its
  // Russian text, so that one word can have two translations: "Главный" is "Main", but as a bot's
  // badge it is "Chief". An unknown key comes back unchanged in both languages.
  it.each([
    ['Что нового', "What's new", 'Что нового'],
    ['Ошибка', 'Failed', 'Ошибка'],
    ['Новый диалог', 'New thread', 'Новый диалог'],
    ['Отключить', 'Disconnect', 'Отключить'],
    ['Получить код', 'Get code', 'Получить код'],
    ['Почта', 'Email', 'Почта'],
    ['Главный · бейдж бота', 'Chief', 'Главный'],
    ['Главный', 'Main', 'Главный'],
    ['Отменить шаг', 'Undo', 'Отменить'],
    ['mig.open', 'Bring over an agent', 'Перенести агента'],
    [
      'Это сообщение уже отправлено.',
      'This message has already been sent.',
      'Это сообщение уже отправлено.',
    ],
    ['__r14Placeholder', '', ''],
    ['Такого текста нет', 'Такого текста нет', 'Такого текста нет'],
  ])('translates %s', (key, english, russian) => {
    expect(translate(key)).toBe(english);
    applyLanguage('ru');
    expect(translate(key)).toBe(russian);
  });

  // Placeholders are filled in a single pass, so a value that itself reads `{value1}` is not
  // filled again. `{toString}` stays, because only own properties of the values count. The verb
  // follows the noun: 1 changes the noun and turns "are" into "is", while 2 leaves both as they
  // are.
  it.each<[string, Record<string, string | number> | undefined, string]>([
    ['{value0} мин', { value0: 3 }, '3 min'],
    ['{value0} мин', undefined, '{value0} min'],
    [
      '{value0} из {value1}, {} и {a-b}',
      { value0: '{value1}' },
      '{value1} из {value1}, {} и {a-b}',
    ],
    ['{toString}', {}, '{toString}'],
    [
      'mig.note_team_missing',
      { value0: 1 },
      'Not every teammate is in this archive: 1 bot is missing.',
    ],
    [
      'mig.note_team_missing',
      { value0: 2 },
      'Not every teammate is in this archive: 2 bots are missing.',
    ],
    [
      'r20a.aud_shared',
      { title: 'Fair', people: 1, bots: 1 },
      '👥 Shared · Fair (1 person · 1 bot)',
    ],
  ])('fills %s with %o', (key, values, text) => {
    expect(translate(key, values)).toBe(text);
  });

  // A grouped number such as "1 005" is inflected by its last digits. In the last row the noun
  // follows "из", so it keeps the form "ботов", although a count of 2 takes another form
  // elsewhere.
  it.each([
    ['mig.redacted', [1], 'Скрыто 1 секретный ключ · '],
    ['mig.redacted', [3], 'Скрыто 3 секретных ключа · '],
    ['mig.redacted', ['1 005'], 'Скрыто 1 005 секретных ключей · '],
    ['{value0} новых сообщений — после {value1}.', [21], '21 новое сообщение — '],
    ['mig86.sync_all_partial', [1, 2], 'Готово для 1 из 2 ботов. '],
  ])('uses the right plural in Russian: %s with %o', (key, [value0 = 0, value1 = 0], text) => {
    applyLanguage('ru');
    expect(translate(key, { value0, value1 })).toContain(text);
  });

  it('uses the plural form that fits the number, but leaves abbreviations unchanged', () => {
    applyLanguage('ru');
    const shared = translate('r20a.aud_shared', { title: 'Fair', people: 1, bots: 0 });
    // The pattern refuses a noun followed by ".)", so for "бот.)" only the number is filled in.
    expect(shared).toBe('👥 Общая · «Fair» (1 чел. · 0 бот.)');
    // The noun stands before the placeholder, where the pattern does not look for one.
    expect(translate('ботов: {value0}', { value0: 2 })).toBe('ботов: 2');
    expect(formatCountedNoun(0, translate('назначения'))).toBe('назначений');
  });

  it('finds existing keys, also those with an empty text', () => {
    expect(hasTranslation('__r14Placeholder')).toBe(true);
    expect(hasTranslation('mig.open')).toBe(true);
    expect(hasTranslation('Такого текста нет')).toBe(false);
  });

  it('returns the locale of the current language', () => {
    expect(uiLocale()).toBe('en-US');
    applyLanguage('ru');
    expect(uiLocale()).toBe('ru-RU');
  });
});

describe('registerTranslations', () => {
  it('adds missing texts and replaces only texts that may be overridden', () => {
    registerTranslations(
      { 'test.new': 'New', Язык: 'Tongue', 'Готовый набор': 'Ready kit' },
      { 'Готовый набор': 'Набор' },
    );
    expect(translate('test.new')).toBe('New');
    expect(translate('Язык')).toBe('Language');
    expect(translate('Готовый набор')).toBe('Ready kit');
    applyLanguage('ru');
    // No Russian text was registered for this key, so the lookup falls back to the English table
    // before it would return the key.
    expect(translate('test.new')).toBe('New');
    expect(translate('Готовый набор')).toBe('Набор');
  });
});

registerTranslations({ tasks: '{n} tasks' }, { tasks: '{n} задач' });

// Russian uses the form for one after 1 and 21, the form for few after 2, and the form for many
// after 0, 5 and 11 to 14, also at the end of 112. "1,001" therefore gives "задача" but "tasks". A
// value that is not a number leaves the noun unchanged.
it.each([
  [0, '0 tasks', '0 задач'],
  [1, '1 task', '1 задача'],
  [2, '2 tasks', '2 задачи'],
  [5, '5 tasks', '5 задач'],
  [11, '11 tasks', '11 задач'],
  [14, '14 tasks', '14 задач'],
  [21, '21 tasks', '21 задача'],
  [112, '112 tasks', '112 задач'],
  ['1,001', '1,001 tasks', '1,001 задача'],
  ['Ada', 'Ada tasks', 'Ada задач'],
])('uses the right plural form for %s', (n, english, russian) => {
  expect(translate('tasks', { n })).toBe(english);
  applyLanguage('ru');
  expect(translate('tasks', { n })).toBe(russian);
});

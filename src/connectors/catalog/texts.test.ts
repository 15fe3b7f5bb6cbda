/*
 * Checks that connector messages written in Russian become the expected English text and stay
 * unchanged when the language is Russian. Some rows call the helpers that build the messages, so a
 * new wording in a helper fails here if its translation no longer matches. The last test goes
 * through the whole message table.
 */
import { expect, it } from 'vitest';
import { connectedAndOnText, readCheckMessage, readFailedText } from '../setup/readTest';
import { connectorMessages } from './messages';
import { translateConnectorText } from './texts';

const english = (text: string) => translateConnectorText(text, 'en');

// The counts test the plural forms and odd input: 2.7 must read as 2 tools, and -1 must drop the
// count. The HTTP row has no translation and must come back as it is, with its trailing space.
it.each([
  [connectedAndOnText(1), 'Done — connected and turned on (1 tool).'],
  [connectedAndOnText(22), 'Done — connected and turned on (22 tools).'],
  [
    readCheckMessage(2.7, false),
    'Read check passed: 2 tools available. You can now turn this service on.',
  ],
  [readCheckMessage(1, true), 'Read check passed: 1 tool available. The service is already on.'],
  [readCheckMessage(-1, true), 'Read check passed. The service is already on.'],
  [
    readFailedText(),
    'Connection saved (off): the read check failed. Fix it and press “Test read”.',
  ],
  [
    readFailedText('no key'),
    'Connection saved (off): the read check failed — no key. Fix it and press “Test read”.',
  ],
  [
    'Готово — «A» подключён и включён (3 инструмента).',
    'Done — “A” is connected and on (3 tools).',
  ],
  [
    'Настройки обновлены (пока выключено). Завершите вход — после возврата Tolva сам проверит чтение и включит сервис.',
    'Settings updated (off for now). Finish signing in — when you come back, Tolva checks the read access and turns the service on.',
  ],
  ['Сервис «A» выключен (настройки сохранены).', 'Service “A” is off (settings kept).'],
  [
    '«A» авторизован (1 инструмент). Нажмите «Включить A».',
    '“A” is authorized (1 tool). Press “Turn on A”.',
  ],
  ['HTTP 500 ', 'HTTP 500 '],
])('translates %j to English', (russian, text) => {
  expect(english(russian)).toBe(text);
  expect(translateConnectorText(russian, 'ru')).toBe(russian);
});

it('has an English text for every message', () => {
  const messages = Object.values(connectorMessages);
  // Translations are looked up by the Russian text, so two equal messages could not have different
  // translations.
  expect(new Set(messages).size).toBe(messages.length);
  // A message without a translation is returned in Russian, so any Cyrillic letter left over
  // reveals it.
  expect(messages.map(english).filter((text) => /[а-яё]/i.test(text))).toEqual([]);
});

/*
 * Checks the texts on connector cards in both languages. Messages are produced in Russian by the
 * read check helpers and then translated by matching the finished text, so these tests tie the two
 * sides together: a reworded Russian message without a matching translation fails here. The
 * sign-in labels and technical summaries are compared for real catalogue entries.
 */
import { expect, it } from 'vitest';
import { ConnectorCatalog } from '../catalog/builtinConnectors';
import { connectorMessages } from '../catalog/messages';
import { translateConnectorText } from '../catalog/texts';
import { authModeLabel, buildTechSummary, connectorTechSummary } from './authModes';
import {
  connectedAndOnText,
  readCheckMessage,
  readFailedText,
  toolCountText,
  toolsToEnable,
} from './readTest';

// The last digit decides the form, except for numbers that end in 11: 21 takes the singular like
// 1, but 11 and 111 take the same form as 0.
it.each([
  [1, '1 инструмент'],
  [3, '3 инструмента'],
  [11, '11 инструментов'],
  [21, '21 инструмент'],
  [111, '111 инструментов'],
  [0, '0 инструментов'],
])('uses the right Russian plural for %i tools', (count, text) => {
  expect(toolCountText(count)).toBe(text);
});

// A service is turned on only if the check succeeded, reported no error and counted tools. Each of
// the first four results lacks at least one of these, and a missing result counts as a failure.
it('turns on only a service whose read check has found tools', () => {
  const results = [
    undefined,
    { ok: true },
    { ok: true, toolsCount: 2, error: 'x' },
    { ok: false, toolsCount: 2 },
  ];
  for (const result of results) expect(toolsToEnable(result).enable).toBe(false);
  expect(toolsToEnable({ ok: true, toolsCount: 2 })).toEqual({ enable: true, tools: 2 });
});

const english = (text: string) => translateConnectorText(text, 'en');

// The rows mix generated messages with literal ones that contain a service name or a count. A
// count of 2.7 is shown as 2, and -1 leaves the count out of the sentence. The name «A» is carried
// over with English quotation marks. The last row has no translation and must come back unchanged,
// with its trailing space.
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
  // For Russian the text is returned as it was passed in.
  expect(translateConnectorText(russian, 'ru')).toBe(russian);
});

it('has an English text for every message', () => {
  const messages = Object.values(connectorMessages);
  // Two keys with the same Russian text would make the set smaller than the list. Translation
  // starts from the text, so such keys could not get different English versions.
  expect(new Set(messages).size).toBe(messages.length);
  // Comparing a list with an empty one makes a failure print the messages that still contain
  // Cyrillic. The letter ё is named separately because it lies outside the range а-я.
  expect(messages.map(english).filter((text) => /[а-яё]/i.test(text))).toEqual([]);
});

// The rows cover the different ways to sign in: with OAuth, with a key in a header, with a Vault
// variable, without a key, and through a local program.
it.each([
  [
    'zapier',
    'OAuth sign-in · permissions on provider screen',
    'ID: zapier · OAuth 2.1 DCR · start: enabled: false',
  ],
  [
    'neon',
    'OAuth sign-in · read-only',
    'ID: neon · OAuth 2.1 DCR · scopes: read · start: enabled: false',
  ],
  ['notion', 'OAuth sign-in', 'ID: notion · OAuth 2.1 DCR · start: enabled: false'],
  [
    'github',
    'API key from the Vault',
    'ID: github · Header: Authorization (Bearer) · start: enabled: false',
  ],
  [
    'google-maps-places',
    'API key from the Vault',
    'ID: google-maps-places · Header: X-Goog-Api-Key (no Bearer) · start: enabled: false',
  ],
  ['slack-mcp', 'Your OAuth app', 'ID: slack-mcp · OAuth App · port 36284 · start: enabled: false'],
  [
    'open-meteo-weather',
    'Read-only · no key',
    'ID: open-meteo-weather · no key · start: enabled: false',
  ],
  [
    'wise-readonly',
    'Read-only · Vault',
    'ID: wise-readonly · Vault variable: TOLVA_CM_WISE_API_TOKEN · start: enabled: false',
  ],
  [
    'craft-anything-mcp',
    'On your computer · no keys',
    'ID: craft-anything-mcp · stdio: node tolva-craft-anything-mcp-wrapper.mjs --project <project folder> · Clean Room · MIT / Apache-2.0 · start: enabled: false',
  ],
])('describes the sign-in to %s', (id, label, summary) => {
  const spec = ConnectorCatalog.find((one) => one.id === id);
  if (!spec) throw new Error(`There is no ${id}.`);
  expect(authModeLabel(spec, 'en')).toBe(label);
  expect(connectorTechSummary(spec, 'en')).toBe(summary);
  // The Russian summary is the source of the English one, so asking for it must change nothing.
  expect(connectorTechSummary(spec, 'ru')).toBe(buildTechSummary(spec));
  expect([authModeLabel(spec), buildTechSummary(spec)].join()).toMatch(/[а-я]/);
});

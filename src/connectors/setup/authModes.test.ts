/*
 * Runs the label and summary functions on real catalogue entries, so a change to one of these
 * entries can fail here as well as a change to the wording. The English texts are compared in
 * full, and the Russian ones by their source and script.
 */
import { expect, it } from 'vitest';
import { ConnectorCatalog } from '../catalog/catalog';
import { authModeLabel, buildTechSummary, connectorTechSummary } from './authModes';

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
  // An id that has left the catalogue fails with its name instead of a type error further down.
  const spec = ConnectorCatalog.find((one) => one.id === id);
  if (!spec) throw new Error(`There is no ${id}.`);
  expect(authModeLabel(spec, 'en')).toBe(label);
  expect(connectorTechSummary(spec, 'en')).toBe(summary);
  // Russian is the language in which the summary is built, so it must come through without any
  // replacement.
  expect(connectorTechSummary(spec, 'ru')).toBe(buildTechSummary(spec));
  // Without a language the label is Russian too. One Cyrillic letter in the joined text is enough
  // to pass.
  expect([authModeLabel(spec), buildTechSummary(spec)].join()).toMatch(/[а-я]/);
});

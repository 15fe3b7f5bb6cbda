// @vitest-environment jsdom
import { afterEach, describe, expect, it } from 'vitest';
import { approvalButtonLabel } from './approvalButtonLabel';
import { cleanDisplayName, isPredecessorAgentName } from './botText';
import {
  clearConnectorNames,
  connectorDisplayName,
  isVendorConnectorName,
  registerConnectorName,
  toolkitDisplayName,
} from './serviceNames';
import { applyLanguage } from './translate';

// The language and the registered connector names outlive a test, so both are reset here.
afterEach(() => {
  applyLanguage('en');
  clearConnectorNames();
});

// Only runs of two or more spaces or tabs shrink to one space, so the single tab and the line
// break stay. Blank text becomes an empty string: the fallback replaces only values that are not
// strings, such as 7.
it.each([
  ['OpenKovaBot', 'Tolva'],
  ['  open KOVA bot   2 ', 'Tolva 2'],
  ['composio_gmail', 'Connections_gmail'],
  ['a\tb\nc', 'a\tb\nc'],
  ['   ', ''],
  [7, 'fallback'],
])('cleans the display name %j', (value, name) => {
  expect(cleanDisplayName(value, 'fallback')).toBe(name);
});

// Outer spaces and case do not matter, but the 2 after the name already makes it a different name.
it('recognizes the previous product name only as a whole', () => {
  expect([' Kova Bot ', 'openkovabot', 'KovaBot 2', null].map(isPredecessorAgentName)).toEqual([
    true,
    true,
    false,
    false,
  ]);
});

// Names and labels are functions, so they are translated again after the language changes. The
// toolkit constructor shares its name with an inherited property of every plain object and must
// still come back as plain text.
it('translates toolkit names and approval buttons', () => {
  const names = () => ['GMAIL', 'github', 'my_own--tool', 'constructor'].map(toolkitDisplayName);
  const labels = () => ['Deny', 'Allow', 'allow'].map(approvalButtonLabel);
  expect(names()).toEqual(['Email', 'GitHub', 'my own tool', 'constructor']);
  expect(labels()).toEqual(['Deny', 'Allow', 'allow']);
  applyLanguage('ru');
  expect(names()[0]).toBe('Почта');
  expect(labels()).toEqual(['Отклонить', 'Разрешить', 'allow']);
});

describe('connector names', () => {
  it.each([
    ['composio', true],
    ['Composio-gmail', true],
    ['tools/composio', true],
    ['mycomposio', false],
    ['composio_gmail', true],
  ])('recognizes the vendor in %s: %s', (name, isVendor) => {
    expect(isVendorConnectorName(name)).toBe(isVendor);
  });

  // Registered names match without regard to case and outer spaces, and the result keeps the
  // spelling that was passed in. Once the names are cleared, composio-hub counts as the vendor
  // again.
  it('keeps registered names unchanged', () => {
    registerConnectorName(' Composio-Hub ', 'Composio Hub');
    expect(isVendorConnectorName('composio-hub')).toBe(false);
    expect(connectorDisplayName(' composio HUB ')).toBe('composio HUB');
    expect(connectorDisplayName('composio-other')).toBe('Connections-other');
    clearConnectorNames();
    expect(isVendorConnectorName('composio-hub')).toBe(true);
  });
});

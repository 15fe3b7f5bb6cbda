/*
 * Checks how an engine response becomes the configuration, and which script paths are accepted.
 * The first table passes partial responses through normalizeConfig and compares a part of the
 * result, so a row can concentrate on its own rule. A separate test covers groups that have to be
 * absent. The last table puts different folders in front of a fixed file name and calls
 * craftWrapperPathOrEmpty directly.
 */
import { describe, expect, it } from 'vitest';
import { craftWrapperPathOrEmpty, normalizeConfig } from './config';

describe('the configuration', () => {
  // Each row has a name, a response and the expected part of the result. In the last row, "no" is
  // not a boolean, so the search goes on to the false in the browser record. The blank label there
  // gives way to "Chrome" in the same manner.
  it.each<[string, object, object]>([
    [
      'an idle limit for calls below the minimum',
      { live: { idleMinutes: 0 } },
      { live: { idleMinutes: 1 } },
    ],
    [
      'an idle limit for calls above the maximum',
      { live: { idleMinutes: 90 } },
      { live: { idleMinutes: 60 } },
    ],
    ['default values for calls', {}, { live: { idleMinutes: 5, provider: 'openai' } }],
    [
      'which keys are stored, but not their values',
      { xai: { configured: true, key: 'abc' }, savedKeys: { ttsKey: { configured: true } } },
      { keys: { xai: { configured: true } }, savedKeys: { ttsKey: { configured: true } } },
    ],
    [
      'the default values of the features',
      { features: {} },
      {
        features: {
          skillBurger: true,
          threadTabs: false,
          suggestedReplies: true,
          skillsLibrary: false,
        },
      },
    ],
    [
      'vault binding as supported on a local engine',
      { membership: { authority: 'local', pairingCodes: true } },
      { supportsVaultBinding: true },
    ],
    [
      'vault binding as unsupported in a team',
      { team: {}, membership: { authority: 'local', pairingCodes: true } },
      { supportsVaultBinding: false },
    ],
    [
      'the last four characters of a key',
      { box: { last4: 'ab12' } },
      { parity656: { box: { present: true, hint: 'ab12' } } },
    ],
    [
      'no key hint longer than four characters',
      { box: { last4: 'ab123' } },
      { parity656: { box: { hint: '' } } },
    ],
    [
      'models and addresses without changes',
      {
        imageGen: { primary: { provider: 'p', model: 'composio  x' }, fallback: { model: 'm' } },
        tts: { baseUrl: 'https://composio.dev', fishSynthesis: { speed: 1, topP: '1' } },
      },
      {
        imagePrimary: { provider: 'p', model: 'composio  x' },
        tts: { baseUrl: 'https://composio.dev' },
        parity656: {
          image: { primary: { model: 'composio  x', configured: false }, fallback: null },
          tts: { fishSynthesis: { speed: 1 } },
        },
      },
    ],
    [
      'the connected video providers',
      { videoGen: { connections: { a: true, b: { configured: true }, c: {}, d: 1 } } },
      { parity656: { video: { connections: { a: true, b: true, c: false, d: false } } } },
    ],
    [
      'only valid names of provider keys',
      { opencodeGo: { providerKeys: ['A_1', 'a', '', 'B'.repeat(65)] } },
      { parity656: { opencodeProviderKeys: ['A_1'] } },
    ],
    [
      'the host from several fields',
      {
        host: { isCloudHost: 'no', browserLabel: 'Chrome' },
        browser: { isCloudHost: false, label: ' ' },
        thisComputer: { connected: true, actionTitle: '' },
      },
      { host579d: { isCloudHost: false, browserLabel: 'Chrome', local: { connected: true } } },
    ],
  ])('reads %s', (_case, answer, expected) => {
    // Properties that a row does not list are ignored, so the rows need not repeat all defaults.
    // Arrays still have to match in length, which proves that the invalid provider key names are
    // gone.
    expect(normalizeConfig(answer)).toMatchObject(expected);
  });

  it('leaves out groups that the engine does not send', () => {
    // Both groups are present in this response but contain nothing usable: the kind is unknown,
    // and the local record is empty.
    const config = normalizeConfig({ browserEngine: { kind: 'other' }, host: { local: {} } });
    for (const name of ['features', 'browserEngine', 'host579d', 'craftWrapperPath']) {
      expect(config).not.toHaveProperty(name);
    }
    expect(config.parity656.box.present).toBe(false);
  });
});

// The rows with 30 and 31 folders lie on both sides of the limit in the pattern. The folder with
// 500 letters has 502 characters, so the file name takes the path beyond 512.
it.each<[string, boolean]>([
  ['/opt/tools/', true],
  [' /opt/', true],
  ['/', false],
  ['opt/', false],
  ['/opt/../', false],
  ['/./opt/', false],
  ['/my tools/', false],
  ['/opt;rm/', false],
  ['//opt/', false],
  ['/a'.repeat(30).concat('/'), true],
  ['/a'.repeat(31).concat('/'), false],
  [`/${'a'.repeat(500)}/`, false],
])('allows a wrapper script in the folder %j: %s', (folder, isAllowed) => {
  const path = `${folder}tolva-craft-anything-mcp-wrapper.mjs`;
  // An accepted path comes back trimmed, which matters for the row with the leading space.
  expect(craftWrapperPathOrEmpty(path)).toBe(isAllowed ? path.trim() : '');
});

/*
 * Covers the checks on what a user enters while setting up a connector: Vault references, domains,
 * OAuth app details, scopes, file paths and links. Most tests are tables that pair an input with a
 * normalized value or with part of an error message. Errors are produced in Russian and translated
 * before they are compared, so a lost translation also fails these tests. The last test loads a
 * module again under a changed environment.
 */
import { describe, expect, it, vi } from 'vitest';
import type { ConnectorSpec } from '../../engine/connectors/types';
import { translateConnectorText } from '../catalog/texts';
import {
  bindApiKeyHeader,
  buildOAuthAppConfig,
  guessVaultItem,
  isLocalOrPrivateHost,
  isPosixAbsPath,
  isReadOnlyScopeSet,
  isVaultRefError,
  isWindowsAbsPath,
  parseVaultRef,
  resolveOAuthClientSecret,
  setupConsoleUrl,
  validateCraftProjectPath,
  validateOAuthClientId,
  validatePublicHttpsDomain,
  validateWrapperPath,
  vaultLabelFor,
} from './checks';
import type { ValidationResult } from './validationResult';

/**
 * The hex letters matter: tests pass this id in capitals and expect it back in lower case.
 */
const uuid = '0a1b2c3d-0000-4000-8000-00000000abcd';
/**
 * The second form of an item id, with exactly 32 characters after the prefix. One more or one
 * fewer is rejected below.
 */
const linked = `linked-${'a'.repeat(32)}`;

/** Returns the English error message of a failed check, or its result. */
const getMessage = (outcome: ValidationResult<object>) =>
  outcome.ok ? outcome : translateConnectorText(outcome.error, 'en');

describe('a vault reference', () => {
  // Outer spaces, capitals and a missing prefix all lead to the same reference in lower case.
  it.each([` VAULT:${uuid.toUpperCase()} `, uuid])('is read from %j', (text) => {
    expect(parseVaultRef(text)).toEqual({ ok: true, ref: `vault:${uuid}`, itemId: uuid });
  });

  // The first row holds a well-formed reference and is still rejected, so the availability of the
  // Vault is checked before the text. The last column is the expected answer of `isVaultRefError`,
  // which is false when the user has merely chosen nothing yet.
  it.each([
    [`vault:${linked}`, { vaultBinding: false }, /not available here/, true],
    ['', { vaultBinding: false }, /not available here/, true],
    ['', { vaultHasEntries: false }, /Add the key to the Vault first, then/, false],
    [' ', {}, /Pick a key from the Vault/, false],
    ['sk-live-123', {}, /Do not paste a raw key/, true],
    [`${linked}a`, {}, /reference is required/, true],
    [linked.slice(0, -1), {}, /reference is required/, true],
  ])('is rejected for %j with %o', (text, options, message, isTextCleared) => {
    const outcome = parseVaultRef(text, options);
    expect(getMessage(outcome)).toMatch(message);
    expect(!outcome.ok && isVaultRefError(outcome.error)).toBe(isTextCleared);
  });

  it('finds the label of the chosen item', () => {
    const items = [{ id: uuid, label: 'Mine' }];
    expect(vaultLabelFor(` Vault:${uuid}`, items)).toBe('Mine');
    // With the prefix, capitals and a leading space do no harm, but a bare id in capitals finds no
    // label.
    expect(vaultLabelFor(uuid.toUpperCase(), items)).toBeNull();
  });
});

const github = {
  id: 'github',
  name: 'GitHub',
  authMode: 'api_key_vault',
  key: { vaultLabelHint: 'vault:github-readonly-pat' },
} as ConnectorSpec;

// The winning label contains the service name and the words of the hint in another spelling. It
// beats the label that equals the hint text itself. A label with only part of the name is not
// enough, and neither is a matching label on an item whose id has another form.
it('suggests the vault item whose label matches the service best', () => {
  const item = (label: string, id = uuid) => ({ id, label });
  const best = item('My GitHub read-only PAT');
  expect(
    guessVaultItem(github, [item('Git'), item('GitHub'), best, item('github-readonly-pat')]),
  ).toBe(best);
  expect(guessVaultItem(github, [item('Git'), item('GitHub', 'login-7')])).toBeNull();
});

// Missing settings mean `Authorization` with `Bearer`, whereas an empty prefix is respected and
// adds nothing. The header receives the reference, not the key itself.
it.each([
  [{}, { Authorization: `Bearer vault:${uuid}` }],
  [{ headerName: 'X-Key', prefix: '' }, { 'X-Key': `vault:${uuid}` }],
])('puts a key into the header defined by %o', (key, headers) => {
  expect(bindApiKeyHeader({ ...github, key }, uuid)).toMatchObject({
    ok: true,
    headers,
    itemId: uuid,
  });
});

describe('a custom domain', () => {
  // Scheme, capitals, a final slash or dot and the default port 443 are dropped. A Cyrillic domain
  // is returned in its ASCII form.
  it.each([
    ['N8N.Example.com', 'n8n.example.com'],
    [' https://n8n.example.com/ ', 'n8n.example.com'],
    ['HTTPS://n8n.example.com:443', 'n8n.example.com'],
    ['n8n.example.com.', 'n8n.example.com'],
    ['пример.рф', 'xn--e1afmkfd.xn--p1ai'],
  ])('reads %j as %s', (text, host) => {
    expect(validatePublicHttpsDomain(text)).toEqual({ ok: true, host });
  });

  it.each([
    ['', /Enter a public HTTPS domain \(e\.g\. /],
    ['HTTP://n8n.example.com', /http:\/\/ is blocked/],
    ['me@n8n.example.com', /spaces or credentials/],
    ['n8n example.com', /spaces or credentials/],
    ['999.1.1.1', /Invalid domain format/],
    ['n8n.example.com:8443', /without a custom port/],
    ['n8n.example.com/api', /without a path/],
    ['n8n.example.com?a=1', /without a path/],
    ['127.0.0.1', /Rejected by Guardian/],
    ['2130706433', /Rejected by Guardian/],
    ['0x7f000001', /Rejected by Guardian/],
    ['[::1]', /Rejected by Guardian/],
    ['n8n.lan', /Rejected by Guardian/],
    ['n8n.internal.', /Rejected by Guardian/],
    ['n8n', /with a zone/],
    ['my_n8n.example.com', /with a zone/],
  ])('rejects %j', (text, message) => {
    expect(getMessage(validatePublicHttpsDomain(text))).toMatch(message);
  });

  // The suffix counts with its dot and only at the end. The first host has nothing before it, the
  // second has the name in the middle, and the third ends in the name but without the dot. The
  // suffix is given with a capital letter and appears in lower case in the message.
  it.each(['zendesk.com', 'zendesk.com.evil.com', 'evil-zendesk.com'])(
    'rejects %s, which is no subdomain of the service',
    (text) => {
      const outcome = validatePublicHttpsDomain(text, { requiredSuffix: '.Zendesk.com' });
      expect(getMessage(outcome)).toBe(
        'The domain must be a subdomain of .zendesk.com (e.g. your-company.zendesk.com).',
      );
    },
  );

  // This helper does not check the range of the numbers, and it counts an empty host as private.
  // `localhost` matters as the last part of a name, not as the first.
  it('treats any four numbers as a private host', () => {
    expect(['999.1.1.1', 'a.home.arpa', 'x.localhost', ''].every(isLocalOrPrivateHost)).toBe(true);
    expect(isLocalOrPrivateHost('localhost.example.com')).toBe(false);
  });
});

describe('an OAuth app', () => {
  // A Vault reference is refused here because the client id is not a secret. Text of 513
  // characters gets the same message as text with Cyrillic letters.
  it.each([
    ['', /Enter the Client ID/],
    ['a b', /one line/],
    ['vault:x', /not a secret/],
    ['клиент', /invalid characters/],
    ['a'.repeat(513), /invalid characters/],
  ])('rejects the client id %j', (text, message) => {
    expect(getMessage(validateOAuthClientId(text))).toMatch(message);
  });

  // The two starting points: an app that is set up for the first time, and one that has a stored
  // configuration.
  const needed = { required: true, existing: false };
  const known = { required: true, existing: true };
  // An empty field means different things. It keeps a stored secret, means no secret if none is
  // required, and is an error if the client id has changed or nothing is stored. A filled field is
  // either a Vault reference, which is normalized, or a raw secret, which is trimmed. Text that
  // starts like a reference but has no valid id is rejected instead of being taken as a raw
  // secret.
  it.each([
    ['', known, { kind: 'keep', secret: true }],
    ['', { ...known, required: false, existingHasSecret: true }, { kind: 'keep' }],
    ['', { ...known, required: false }, { kind: 'none' }],
    ['', { ...known, sameClientId: false }, /Client ID changed/],
    ['', { ...known, existingHasSecret: false }, /preferably as a Vault reference/],
    ['', { ...needed, vaultBinding: false }, /is not stored in the browser/],
    ['', { ...needed, vaultHasEntries: false }, /Add the secret to the Vault first/],
    [
      ` VAULT:${uuid.toUpperCase()}`,
      needed,
      { kind: 'vault', secret: `vault:${uuid}`, vaultKeyId: uuid },
    ],
    [`vault:${uuid}`, { ...needed, vaultBinding: false }, /not available in a team/],
    ['vault:mine', needed, /pick a record/],
    ['vault:mine', { ...needed, vaultHasEntries: false }, /Add the secret/],
    [' s3cret! ', needed, { kind: 'raw', secret: 's3cret!' }],
    ['two words', needed, /one line without spaces/],
  ])('checks the client secret %j with %o', (text, options, result) => {
    const outcome = getMessage(resolveOAuthClientSecret(text, options));
    // A pattern in the result column stands for an expected error, and an object for fields of a
    // successful outcome.
    if (result instanceof RegExp) expect(outcome).toMatch(result);
    else expect(outcome).toMatchObject(result);
  });

  // The changes replace whole fields of `oauthApp`, so a test that changes `redirectUris` has to
  // give both addresses.
  const app = (change: object = {}): ConnectorSpec =>
    ({
      id: 'app',
      authMode: 'oauth_static_app',
      oauthApp: {
        clientSecretRequired: true,
        sendScopesInOAuthPayload: true,
        readOnlyScopes: ['read'],
        redirectUris: { localLoopback: '', cloudHttps: 'https://cloud.example/back' },
        ...change,
      },
    }) as ConnectorSpec;
  // A page served over https from a public host. With this location the cloud redirect address is
  // sent along.
  const cloud = { protocol: 'https:', hostname: 'cloud.example' };

  it('keeps its stored secret only with the same client id', () => {
    const stored = { existing: true, existingHasSecret: true, existingClientId: 'one' };
    // No secret is entered here. The value `true` in the result asks for the stored one to be
    // kept, so its text never has to be known.
    expect(buildOAuthAppConfig(app(), { ...stored, clientId: 'one', location: cloud })).toEqual({
      ok: true,
      oauth: {
        clientId: 'one',
        clientSecret: true,
        scopes: ['read'],
        redirectUri: 'https://cloud.example/back',
      },
      secretKind: 'keep',
    });
    // The same stored data with another client id is refused, because the old secret belongs to
    // the old app.
    expect(getMessage(buildOAuthAppConfig(app(), { ...stored, clientId: 'two' }))).toMatch(
      /changed/,
    );
  });

  // Three reasons to send no redirect address: the page uses http, it runs on localhost, or the
  // connector has no cloud address. The host name is compared without regard to spaces and
  // capitals.
  it.each([
    [{ protocol: 'http:', hostname: 'cloud.example' }, 'https://cloud.example/back'],
    [{ protocol: 'https:', hostname: ' LocalHost' }, 'https://cloud.example/back'],
    [cloud, ''],
  ])('leaves the redirect address to the engine for %o', (location, cloudHttps) => {
    const spec = app({
      redirectUris: { localLoopback: '', cloudHttps },
      sendScopesInOAuthPayload: false,
    });
    const built = buildOAuthAppConfig(spec, { clientId: 'one', clientSecret: uuid, location });
    expect(built).toMatchObject({ ok: true, oauth: { clientId: 'one', clientSecret: uuid } });
    // Comparing the key names shows that scopes and redirect address are absent, which
    // `toMatchObject` alone would not reveal.
    expect(built.ok && Object.keys(built.oauth)).toEqual(['clientId', 'clientSecret']);
  });

  // One writing scope is enough to refuse the whole set.
  it('rejects scopes that allow writing', () => {
    const spec = app({ readOnlyScopes: ['read', 'chat:write'] });
    expect(getMessage(buildOAuthAppConfig(spec, { clientId: 'a', clientSecret: 'b' }))).toBe(
      'The app scope set failed the read-only check.',
    );
  });
});

// Every scope must pass, and an empty list does not count as read-only. `secrets:read` is refused
// although it only reads, and so is a scope that contains spaces or quotes. The last two rows set
// the limit at 32 scopes.
it.each([
  [['https://www.googleapis.com/auth/gmail.readonly', 'openid'], true],
  [['https://www.googleapis.com/auth/calendar'], false],
  [['api://workiq.svc.cloud.microsoft/WorkIQ.ACT'], false],
  [['Sites.Manage.All'], false],
  [['secrets:read'], false],
  [['read "all"'], false],
  [[], false],
  [Array(32).fill('read'), true],
  [Array(33).fill('read'), false],
])('decides whether the scopes %j are read-only: %s', (scopes, isReading) => {
  expect(isReadOnlyScopeSet(scopes)).toBe(isReading);
});

describe('paths', () => {
  const wrapper = 'tolva-craft-anything-mcp-wrapper.mjs';
  // The path has to be absolute, end in the wrapper's file name and have at least one folder
  // before it. Parent steps, double slashes and `~` are refused. The backslash keeps `${HOME}` as
  // literal text, so the row tests an unexpanded shell variable.
  it.each([
    [` /opt/tolva/${wrapper} `, true],
    [`/${wrapper}`, false],
    [`/opt/../tolva/${wrapper}`, false],
    [`/opt//tolva/${wrapper}`, false],
    [`~/tolva/${wrapper}`, false],
    [`/\${HOME}/${wrapper}`, false],
    [`/opt/${wrapper}/x`, false],
    [undefined, false],
  ])('accepts the wrapper path %j: %s', (text, fits) => {
    expect(validateWrapperPath(text).ok).toBe(fits);
  });

  // A project must lie inside one of the two project folders under a user's home. The folder
  // alone, a final slash, parent steps and Cyrillic names are refused.
  it.each([
    ['/Users/ann/.tolva/craft-projects/default.cany', true],
    ['/home/ann/.tolva/craft-study/a/b', true],
    ['/Users/ann/.tolva/craft-projects/default.cany/', false],
    ['/Users/ann/.tolva/craft-projects/', false],
    ['/Users/ann/.tolva/craft-projects/../../x', false],
    ['/Users/ann/.tolva/craft-projects/мой', false],
    ['/root/.tolva/craft-projects/a', false],
  ])('accepts the project path %j: %s', (text, fits) => {
    expect(validateCraftProjectPath(text).ok).toBe(fits);
  });

  // The pair holds the POSIX answer first and the Windows answer second. Spaces, brackets and a
  // plus sign are allowed in a Windows folder name, but a space at its end is not. A bare drive
  // and forward slashes after the drive fail as well.
  it.each([
    ['/opt/tolva', [true, false]],
    ['/opt/./tolva', [false, false]],
    ['/opt/my tolva', [false, false]],
    ['C:\\Program Files (x86)\\Tolva+', [false, true]],
    ['C:\\Tolva\\..', [false, false]],
    ['C:\\Tolva \\a', [false, false]],
    ['C:\\', [false, false]],
    ['C:/Tolva', [false, false]],
  ])('%j is absolute on POSIX and Windows: %j', (text, kinds) => {
    expect([isPosixAbsPath(text), isWindowsAbsPath(text)]).toEqual(kinds);
  });
});

it('accepts only links to known provider consoles and installation pages', async () => {
  expect(setupConsoleUrl('https://api.slack.com/apps')).toBe('https://api.slack.com/apps');
  const untrustedUrls = [
    'http://api.slack.com/',
    'https://me@api.slack.com/',
    'https://api.slack.com:8443/',
  ];
  // Six inputs give six nulls: the three above with a wrong scheme, a user name or a port, then a
  // foreign host, an empty string and a missing value.
  expect([...untrustedUrls, 'https://slack.evil.com/', '', undefined].map(setupConsoleUrl)).toEqual(
    Array(6).fill(null),
  );
  // Modules are cached, so the cache is emptied and the variable set before the import. A copy
  // loaded earlier would not be evaluated again with the new value.
  vi.resetModules();
  vi.stubEnv('VITE_TOLVA_CRAFT_PAGE', 'https://code.example/craft/');
  const { trustedInstallDocsUrl } = await import('./trustedLinks');
  const page = 'https://code.example/craft/releases';
  // The second address begins with the same letters as the configured page but leads to another
  // folder, so a plain comparison of the beginning without the slash would accept it.
  expect([page, 'https://code.example/craftier/'].map(trustedInstallDocsUrl)).toEqual([page, null]);
  vi.unstubAllEnvs();
});

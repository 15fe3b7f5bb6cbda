/*
 * Checks how the normalizers for provider accounts, effort levels, model variants and sign-in
 * flows treat complete, partial and invalid input. The tables of cases run through the read
 * helper, which supplies an instanceId, and compare just the fields a case is about. The tests for
 * account lists and sign-ins pass whole responses instead.
 */
import { describe, expect, it } from 'vitest';
import { normalizeEffortIds, normalizeVariants } from './effort';
import { normalizeAuthFlow, normalizeInstance, normalizeInstances } from './provider';

/**
 * The given fields are spread last, so a case can replace the ID 'i1' with its own.
 */
const read = (fields: object) => normalizeInstance({ instanceId: 'i1', ...fields });

it('fills in defaults for an account with only an ID', () => {
  // toStrictEqual also fails on keys that are set to undefined, so this requires that empty
  // snapshot, install and claudeAccount objects add no optional field.
  expect(read({ snapshot: {}, install: {}, claudeAccount: {} })).toStrictEqual({
    instanceId: 'i1',
    displayName: 'i1',
    driverKind: 'unknown',
    access: 'unknown',
    available: false,
    state: 'unavailable',
    unverified: false,
    freeFallback: false,
    missing: false,
    installing: false,
    readOnly: false,
    cliCandidates: [],
    models: { default: '', options: [] },
  });
});

describe('a provider account', () => {
  it.each<[string, object, object]>([
    ['an available account', { snapshot: { state: 'available' } }, { available: true }],
    ['an account without sign-in', { authentication: null }, { authentication: null }],
    [
      'addresses, paths and headers stay unchanged',
      {
        displayName: 'Kova Bot',
        instanceId: 'composio  1',
        url: 'https://composio.dev',
        cliCandidates: ['/opt/kova bot/x', ' '],
        customHeaders: { headers: [{ name: 'x-composio', value: 'a  b' }, { value: 'c' }] },
      },
      {
        displayName: 'Tolva',
        instanceId: 'composio  1',
        url: 'https://composio.dev',
        cliCandidates: ['/opt/kova bot/x'],
        customHeaders656: {
          enabled: false,
          headers: [
            { name: 'x-composio', value: 'a  b', configured: false, required: true, secret: false },
          ],
        },
      },
    ],
    [
      'the value of a secret header is removed',
      { customHeaders: { headers: [{ name: 'key', value: 'abc', secret: true }] } },
      { customHeaders656: { headers: [{ name: 'key', value: '' }] } },
    ],
    [
      'the installation instructions',
      {
        instanceId: 'antigravity',
        install: {
          command: { linux: 'apt', mac: '' },
          docsUrl: 'javascript:alert(1)',
          managed: { downloadBytes: 5 },
          server: { package: '@composio/x', standalone: {} },
        },
      },
      {
        install: {
          command: { linux: 'apt' },
          managed: { label: 'Antigravity', downloadBytes: 5 },
          server: { package: '@composio/x' },
        },
      },
    ],
    [
      'effort levels of the account if its models have none',
      { capabilities: { effortLevels: ['low'], localComputerMcp: 'full-access' } },
      {
        capabilities: { effortLevels: ['low'], localComputerMcp: 'full-access' },
        models: { efforts: ['low'] },
      },
    ],
    [
      'the models',
      {
        models: {
          default: 'composio-1',
          options: [{ label: 'lost' }, { id: 'composio-1', contextWindow: 0, lacks: ['tools'] }],
        },
      },
      {
        models: {
          default: 'composio-1',
          options: [{ id: 'composio-1', label: 'Connections-1', lacksTools: true }],
        },
      },
    ],
  ])('reads the fields of an account: %s', (_case, fields, expected) => {
    // toMatchObject ignores extra object keys, but arrays must have the same length. The dropped
    // header without a name and the dropped model without an ID are therefore checked as well.
    expect(read(fields)).toMatchObject(expected);
  });

  // The first item of a row is the title and also the property that must be absent. It names the
  // property of the result, so the raw customHeaders is listed as customHeaders656.
  it.each<[string, object]>([
    ['authentication', { authentication: { method: 'magic' } }],
    ['authenticated', { snapshot: { authenticated: 'yes' } }],
    ['capabilities', { capabilities: {} }],
    ['paidPlanRequired', { snapshot: { paidPlanRequired: true } }],
    ['customHeaders656', { customHeaders: null }],
  ])('leaves out %s if it is empty or invalid', (name, fields) => {
    expect(read(fields)).not.toHaveProperty(name);
  });
});

it('copies the Claude sign-in method to every account of the list', () => {
  // The blank ID and the null item must disappear, so two of the four items remain.
  const instances = [{ instanceId: 'a' }, { instanceId: '  ' }, null, { instanceId: 'b' }];
  const read = (claudeSignIn: string) =>
    normalizeInstances({ instances, claudeSignIn }).map((one) => one.claudeSignIn);
  expect(read('in-app')).toEqual(['in-app', 'in-app']);
  expect(read('elsewhere')).toEqual([undefined, undefined]);
});

it('normalizes effort levels and model variants', () => {
  const more = ['a', 'b', 'c', 'd', 'e', 'f', 'g', 'h', 'i'];
  // ' High' and 'high' merge into one entry, 'default' and 'no way' are dropped, and the object
  // contributes its value 'Low'. That leaves high and low, so six of the nine letters fit before
  // the limit of eight is reached.
  expect(
    normalizeEffortIds([' High', 'high', 'default', 'no way', { id: 4, value: 'Low' }, ...more]),
  ).toEqual(['high', 'low', 'a', 'b', 'c', 'd', 'e', 'f']);
  expect(normalizeEffortIds('high')).toEqual([]);
  // Three spellings of fast become one variant with the label 'Fast', and default comes first
  // although it is second in the input.
  expect(normalizeVariants(['Fast', 'default', { id: 'fast', label: 'Fast' }, 'fast'])).toEqual([
    { id: 'default', label: 'default' },
    { id: 'fast', label: 'Fast' },
  ]);
});

it('reads the state of a sign-in and drops an unsafe address', () => {
  // An unknown phase is read as failed, and an ftp address becomes null.
  expect(normalizeAuthFlow({ auth: { phase: 'dancing', authorizationUrl: 'ftp://x' } })).toEqual({
    phase: 'failed',
    flowId: null,
    authorizationUrl: null,
    expiresAt: null,
  });
  // The double space in the user code must survive, while the number in output is dropped.
  expect(
    normalizeAuthFlow({
      auth: {
        phase: 'waiting',
        flowId: 'f',
        authorizationUrl: 'https://composio.dev/a?b=1',
        userCode: 'AB  CD',
        kind: 'pasted-code',
        output: ['one', 2],
      },
    }),
  ).toEqual({
    phase: 'waiting',
    flowId: 'f',
    authorizationUrl: 'https://composio.dev/a?b=1',
    expiresAt: null,
    userCode: 'AB  CD',
    kind: 'pasted-code',
    output: ['one'],
  });
});

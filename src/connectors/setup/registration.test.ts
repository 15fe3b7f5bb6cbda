/*
 * Runs buildConnectorRegistration on entries of the real catalogue and compares the request
 * bodies, then the messages for input that it rejects. The helper bodyOf folds both outcomes into
 * one value: the payload on success, the English error text on failure. A test that expects a body
 * therefore shows the message if the build fails.
 */
import { describe, expect, it } from 'vitest';
import type { ConnectorSpec } from '../../engine/connectors/types';
import { ConnectorCatalog } from '../catalog/catalog';
import { translateConnectorText } from '../catalog/texts';
import { buildConnectorRegistration, type RegistrationInput } from './registration';

const uuid = '0a1b2c3d-0000-4000-8000-00000000abcd';
/**
 * The cast hides the undefined that an unknown id gives, so a test whose entry has left the
 * catalogue fails later, when the entry is used.
 */
const find = (id: string) => ConnectorCatalog.find((spec) => spec.id === id) as ConnectorSpec;
const wrapper = '/opt/tolva/tolva-craft-anything-mcp-wrapper.mjs';
const project = '/home/ann/.tolva/craft-projects/a';

/**
 * Errors are translated to English, so the patterns in the table of rejected input don't depend on
 * the Russian source texts.
 */
const bodyOf = async (spec: ConnectorSpec, input?: RegistrationInput) => {
  const built = await buildConnectorRegistration(spec, input);
  return built.ok ? built.registration.payload : translateConnectorText(built.error, 'en');
};

describe('the registration request', () => {
  // The unknown region `mars` falls back to the first region of the entry. A bare id as `vaultRef`
  // gets the `vault:` prefix in the header, while `vaultKeys` lists the id without it.
  it.each<[string, RegistrationInput, object]>([
    ['notion', {}, { type: 'http', url: 'https://mcp.notion.com/mcp' }],
    [
      'todoist',
      {},
      {
        type: 'http',
        url: 'https://ai.todoist.net/mcp',
        oauth: { scopes: ['data:read', 'user:read'] },
      },
    ],
    ['intercom', { regionId: 'eu' }, { type: 'http', url: 'https://mcp.eu.intercom.com/mcp' }],
    ['intercom', { regionId: 'mars' }, { type: 'http', url: 'https://mcp.intercom.com/mcp' }],
    [
      'hubspot-mcp',
      { clientId: 'app', clientSecret: `vault:${uuid}` },
      {
        type: 'http',
        url: 'https://mcp.hubspot.com',
        oauth: { clientId: 'app', clientSecret: `vault:${uuid}` },
        vaultKeys: [uuid],
      },
    ],
    [
      'google-maps-places',
      { vaultRef: uuid },
      {
        type: 'http',
        url: 'https://mapstools.googleapis.com/mcp',
        headers: { 'X-Goog-Api-Key': `vault:${uuid}` },
        vaultKeys: [uuid],
      },
    ],
    [
      'craft-anything-mcp',
      { craftWrapperPath: wrapper, projectPath: project },
      { command: 'node', args: [wrapper, '--project', project] },
    ],
  ])('has the right body for %s with %o', async (id, input, body) => {
    // The name comes first and `enabled: false` last in every row, so a builder that moves either
    // field or turns the server on fails here.
    const expected = { name: id, ...body, enabled: false };
    // Compares the JSON text, because the order of the fields matters.
    expect(JSON.stringify(await bodyOf(find(id), input))).toBe(JSON.stringify(expected));
  });

  it('contains the command of the runner with the path and hash of the manifest', async () => {
    const input = {
      vaultRef: uuid,
      runnerPath: 'C:\\Tolva\\run.mjs',
      manifestsDir: 'C:\\Tolva\\mint',
    };
    const built = await buildConnectorRegistration(find('gitlab-readonly'), input);
    // Taken from the catalogue, not computed here, so the test fails if the built manifest no
    // longer gives the pinned hash.
    const sha256 = find('gitlab-readonly').mint?.expectedManifestSha256;
    expect(built).toMatchObject({
      registration: {
        credHost: 'gitlab.com',
        manifestSha256: sha256,
        payload: {
          command: 'node',
          args: [
            'C:\\Tolva\\run.mjs',
            '--allowed-root=C:\\Tolva\\mint',
            '--manifest=C:\\Tolva\\mint\\gitlab-readonly.manifest.json',
            `--manifest-sha256=${sha256}`,
            '--cred-host=gitlab.com',
          ],
          env: { TOLVA_CM_GITLAB_PRIVATE_TOKEN: `vault:${uuid}` },
          vaultKeys: [uuid],
        },
      },
    });
  });

  // With `vaultBinding: false` any attempt to parse a key reference would fail, so a successful
  // body also shows that this step is skipped.
  it('contains no key for a service that needs none', async () => {
    const body = await bodyOf(find('open-meteo-weather'), { vaultBinding: false });
    expect(Object.keys(body)).toEqual(['name', 'command', 'args', 'enabled']);
  });

  const local = find('craft-anything-mcp');
  // Copies the entry with some fields of `local` replaced, which leaves the shared catalogue
  // object unchanged for the other tests.
  const run = (change: object) =>
    ({ ...local, local: { ...local.local, ...change } }) as ConnectorSpec;
  // Some rows miss more than one thing, so they also fix the order of the checks. The row with the
  // forbidden flag has no wrapper path either, but the flag has to be reported.
  it.each<[string, ConnectorSpec, RegistrationInput, RegExp]>([
    [
      'no server address',
      { ...find('notion'), url: undefined },
      {},
      /^No URL is set for connector notion/,
    ],
    ['no scopes', { ...find('notion'), dcrScopes: [] }, {}, /notion scope set failed/],
    ['no selected key', find('github'), {}, /Pick a key/],
    [
      'no stored key for a template',
      find('wise-readonly'),
      { vaultHasEntries: false },
      /Add the key/,
    ],
    ['no domain', find('n8n-readonly'), { vaultRef: uuid }, /Enter a public HTTPS domain/],
    ['a forbidden flag', run({ args: ['<wrapperPath>', '--deep'] }), {}, /forbidden flag/],
    [
      'a command other than the wrapper',
      run({ command: 'sh' }),
      {},
      /only through the Tolva wrapper/,
    ],
    ['no wrapper path', local, { projectPath: project }, /^Wrapper path/],
    ['no project folder', local, { craftWrapperPath: wrapper }, /^The project folder/],
  ])('is rejected with %s', async (_, spec, input, message) => {
    expect(await bodyOf(spec, input)).toMatch(message);
  });
});

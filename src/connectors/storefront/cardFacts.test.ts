/*
 * Table tests for `describeCard`, which turns a spec, the card state and its surroundings into the
 * facts a card shows. Each row lays a few overrides over the initial card state and compares only
 * the facts it names. The first table varies sign-in state and server, the second varies cloud and
 * desktop conditions to see which group of actions wins.
 */
import { expect, it } from 'vitest';
import type { ConnectorSpec } from '../../engine/connectors/types';
import type { McpServer } from '../../engine/records/workspaceTypes';
import { type CardFacts, describeCard } from './cardFacts';
import { type ConnectorCardState, initialConnectorCardState } from './cardState';

type Mode = ConnectorSpec['authMode'];
const on = { enabled: true };
const signedIn = { enabled: false, authState: 'signed-in' };

it.each<[Mode, Partial<ConnectorCardState>, Partial<McpServer> | null, Partial<CardFacts>]>([
  ['oauth_dcr', {}, null, { nextStep: 'configure', canEnable: false, actions: 'usual' }],
  ['oauth_dcr', { status: 'verified' }, null, { nextStep: 'enable', isConnected: false }],
  ['oauth_dcr', {}, signedIn, { nextStep: 'enable', isConnected: true, isOn: false }],
  ['oauth_dcr', { status: 'error' }, on, { nextStep: null, isOn: true }],
  ['oauth_dcr', { oauthConfirm665: 3 }, signedIn, { actions: 'confirm' }],
  ['oauth_dcr', { oauthConfirm665: 3 }, on, { actions: 'usual' }],
])(
  'describes the card for the sign-in mode %s with %j and the server %j',
  (authMode, card, server, facts) => {
    // The cast spec carries only an id and a mode, so the initial state falls back to region `us`
    // and no computed host.
    const spec = { id: 'a', authMode } as ConnectorSpec;
    const state = { ...initialConnectorCardState(spec), ...card };
    const surroundings = { isCloud: false, craftWrapperPath: undefined };
    // A null server from the table reads like an absent one, because `server?.enabled` falls back
    // to false.
    const described = describeCard(spec, state, { server: server as McpServer, ...surroundings });
    expect(described).toMatchObject(facts);
  },
);

it.each<[Mode, boolean, boolean, string | undefined, CardFacts['actions']]>([
  ['mint_stdio', true, false, '/wrapper', 'template'],
  ['mint_stdio', false, false, undefined, 'usual'],
  ['local_stdio', true, false, undefined, 'download'],
  ['local_stdio', true, true, undefined, 'usual'],
  ['local_stdio', true, false, '/wrapper', 'usual'],
  ['local_stdio', false, false, undefined, 'usual'],
  ['api_key_vault', true, false, undefined, 'usual'],
])('chooses the actions for %s in the cloud (%s) with the desktop app (%s, %s): %s', (...given) => {
  // Only `local_stdio` looks at the last two desktop values: either one being set turns `download`
  // into `usual`, while `mint_stdio` in the cloud gives `template` even with a wrapper path.
  const [authMode, isCloud, craftReady, craftWrapperPath, actions] = given;
  const spec = { id: 'a', authMode } as ConnectorSpec;
  const state = { ...initialConnectorCardState(spec), craftReady };
  const surroundings = { server: undefined, isCloud, craftWrapperPath };
  expect(describeCard(spec, state, surroundings).actions).toBe(actions);
});

/*
 * Renders the sync centre against a fake engine and checks it through visible text and buttons.
 * Each test sets `kovaEngine.replies` before rendering, because the list of moved bots loads on
 * mount. The first two tests cover syncing and the pause commands of departments, the others the
 * transfer of passwords, mainly how lost, outdated or refused requests are explained. Replacing
 * the replies in the middle of a test changes what the next request gets.
 */
import { act, fireEvent, render, screen, within } from '@testing-library/react';
import { beforeEach, expect, it } from 'vitest';
import { inWorkspace } from '../../shell/screens/testing/inWorkspace';
import { KovaSyncCentre } from './KovaSyncCentre';
import { kovaEngine, type Reply, stubKovaEngine } from './testing/kovaEngine';

beforeEach(stubKovaEngine);

const press = (name: string | RegExp) =>
  act(async () => fireEvent.click(screen.getByRole('button', { name })));

/**
 * The ids are the names in lower case, so replies can pick a bot by id while assertions look for
 * its name.
 */
const bots = ['Ada', 'Ben', 'Cleo'].map((name) => ({ id: name.toLowerCase(), name }));

/**
 * A moved bot whose one schedule is still paused in Tolva, which makes it a candidate for the
 * pause command.
 */
const waiting = { stage: 'imported_paused', paused_routines_count: 1 };

/**
 * The answer to an activation, after which the bot no longer counts as paused.
 */
const active = { shadow_cutover: { stage: 'active_in_tolva' }, activated_routines: [{}] };

it('continues with the other bots when the sync of one bot fails', async () => {
  const moved = bots.map((bot) => ({
    ...bot,
    ...{ section: 'Sales', routines_count: 1, shadow_cutover: waiting },
    already_imported_bot_id: `bot-${bot.id}`,
  }));
  // Dora has no Tolva id and so must not be listed. The sync fails for Ben alone, who is second of
  // three, so the result of 2 also proves that Cleo was still handled after the failure.
  kovaEngine.replies = {
    '/discover': () => [200, { bots: [...moved, { id: 'dora' }] }],
    '/sync-incremental': ({ source_bot_id }) =>
      source_bot_id === 'ben' ? [500, {}] : [200, { archive: { added: 2 } }],
    '/cutover-status': () => [200, { source_paused_detected: true }],
    '/shadow-activate': () => [200, active],
  };
  await act(async () => render(inWorkspace(<KovaSyncCentre />)));
  expect(screen.queryByText('dora')).toBeNull();
  await press('Bring new messages for all');
  expect(screen.getByText(/^Done for 2 of 3 bots/)).toBeTruthy();

  // All three bots share one department and are paused, so a single command names them together.
  expect(screen.getByText('Ada, Ben, Cleo')).toBeTruthy();
  // A function, so that each use looks the row up again after a render.
  const row = () => screen.getAllByRole('listitem')[0] as HTMLElement;
  await act(async () => fireEvent.click(within(row()).getByRole('button', { name: 'Open' })));
  await press('Turn on in Tolva');
  expect(row().textContent).toContain('Running in Tolva');
  // Ada leaves the pause command as soon as she is active, without a new search.
  expect(screen.getByText('Ben, Cleo')).toBeTruthy();
});

it('names only the bots that the pause command of a department contains', async () => {
  // The second id contains a space, which the pause command cannot name. That bot is alone in
  // Care, so the whole department gets no command.
  const moved = ['ada', 'my bot'].map((id) => ({
    ...{ id, name: `Bot ${id}`, section: id === 'ada' ? 'Sales' : 'Care' },
    ...{ routines_count: 1, shadow_cutover: waiting, already_imported_bot_id: `bot-${id}` },
  }));
  // A bot of the same kind inside Sales, where the command has to remain but without this bot.
  const mixed = { ...moved[1], id: 'her bot', section: 'Sales' };
  kovaEngine.replies = { '/discover': () => [200, { bots: [...moved, mixed] }] };
  await act(async () => render(inWorkspace(<KovaSyncCentre />)));
  const commands = screen.getAllByRole('button', { name: /^Copy pause command/ });
  // The label and the names are adjacent elements, so their text joins without a space.
  expect(commands.map((one) => one.parentElement?.textContent)).toEqual([
    'Copy pause command for «Sales»Bot ada',
  ]);
});

it('does not claim that nothing has changed when the answer of a transfer is lost', async () => {
  const preview = { ok: true, preview_token: 't', vault_found: true };
  const login = { id: 'l', site: 'shop.example', needed_by_migrated_bots: true };
  // The longer keys tell the two discover requests apart. An empty bot list is enough here, since
  // the password card does not depend on moved bots.
  kovaEngine.replies = {
    'openkova/discover': () => [200, {}],
    'vault/discover': () => [200, { ...preview, logins: [login] }],
    'vault/transfer': () => {
      // A `TypeError` is what `fetch` throws when no response arrives. The engine may have
      // finished the transfer by then, so the message must leave the outcome open.
      throw new TypeError('Failed to fetch');
    },
  };
  await act(async () => render(inWorkspace(<KovaSyncCentre />)));
  await press(/^Transfer passwords/);
  await press('Show what can be moved');
  await press('Transfer selected (1) to the Tolva vault');
  expect(screen.getByRole('alert').textContent).toMatch(/may have been moved already/);
  // A new look at the vault has to work after the failure and list the login again.
  await press('Look again');
  expect(screen.getByText('shop.example')).toBeTruthy();
});

it('reports an outdated vault preview, and a vault that cannot be moved on this device', async () => {
  const login = { id: 'l', site: 'shop.example', needed_by_migrated_bots: true };
  kovaEngine.replies = {
    'openkova/discover': () => [200, {}],
    'vault/discover': () => [
      200,
      { ok: true, preview_token: 't', vault_found: true, logins: [login] },
    ],
    'vault/transfer': () => [409, { code: 'INVALID_PREVIEW_TOKEN' }],
  };
  // First the token from the preview is refused as outdated, which must lead to a message about
  // the preview and not a general failure.
  await act(async () => render(inWorkspace(<KovaSyncCentre />)));
  await press(/^Transfer passwords/);
  await press('Show what can be moved');
  await press('Transfer selected (1) to the Tolva vault');
  expect(screen.getByRole('alert').textContent).toMatch(/out of date/);
  // From here the vault request has no reply either, and the card must switch to the notice
  // without leaving an input field behind.
  kovaEngine.replies = {};
  await press('Look again');
  expect(screen.getByText('Available only in Tolva Local on a computer')).toBeTruthy();
  expect(screen.queryByRole('textbox')).toBeNull();
});

it('refers a device without full rights to another device, not to the sign-in', async () => {
  // Both the bot list and the vault refuse, so the explanation is expected twice, once for each.
  const refuse: Reply = () => [403, { code: 'not_allowed' }];
  kovaEngine.replies = { 'openkova/discover': refuse, 'vault/discover': refuse };
  await act(async () => render(inWorkspace(<KovaSyncCentre />)));
  await press(/^Transfer passwords/);
  await press('Show what can be moved');
  expect(screen.getAllByText(/on a device with full rights/)).toHaveLength(2);
  expect(screen.getByText(/^Could not load the list/)).toBeTruthy();
});

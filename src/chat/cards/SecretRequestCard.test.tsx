/*
 * Checks the secret card from the typed value to the closed request, with fetch and saveCredential
 * replaced by stubs. The stubbed responses are consumed in the order of the requests, so each list
 * must match the calls that the card makes. Two rules recur: a secret must not leak into the page
 * or into the wrong request, and each kind of failure must leave the user a way to go on.
 */
import { fireEvent, screen } from '@testing-library/react';
import { expect, it, vi } from 'vitest';
import { mockEngineCalls } from '../../engine/client/testing/mockEngineCalls';
import { stubFetch } from '../../engine/client/testing/stubFetch';
import { EngineError } from '../../engine/errors';
import type { SecretRequest } from '../../engine/records/types';
import { SecretRequestCard } from './SecretRequestCard';
import { createCardEngine, makeCardMessage, renderCard } from './testCards';

/**
 * Also used as the text of server errors below, so that a card that repeats such an error would be
 * caught.
 */
const value = 'hunter2-hunter2';

/**
 * The default saveCredential succeeds. Pass another mock to make the engine refuse.
 */
function show(secret: SecretRequest, saveCredential = vi.fn(async () => {})) {
  const engine = createCardEngine();
  mockEngineCalls(engine.api, { saveCredential });
  const message = makeCardMessage({ secret });
  renderCard(<SecretRequestCard message={message} />, engine);
  return { engine, saveCredential };
}

function save(): HTMLInputElement {
  const field = document.querySelector<HTMLInputElement>('[data-vault-r12-input]');
  if (!field) throw new Error('The card has no field.');
  fireEvent.change(field, { target: { value } });
  // Submits the form directly, so the form's own check is tested and not just the disabled button.
  fireEvent.submit(field);
  return field;
}

it('clears the value before sending it, and never shows it in an error', async () => {
  // Three responses for three requests: the list of saved secrets, a save that fails with the
  // secret in its error, and a save that succeeds.
  const sent = stubFetch({ body: { choices: [] } }, { status: 500, body: { error: value } }, {});
  show({ target: 'customSecret' });
  const field = save();
  expect(field.value).toBe('');
  const error = await screen.findByRole('alert');
  expect(error.textContent).toBe('Not saved (HTTP 500). The value was neither shown nor recorded.');
  // The field is disabled while the action runs, so the retry has to wait for it to end.
  await vi.waitFor(() => expect(field.disabled).toBe(false));
  save();
  await screen.findByText('Saved · value hidden');
  expect(document.documentElement.outerHTML).not.toContain(value);
  // Index 0 is the list and index 1 the failed save, so index 2 is the retry.
  expect(sent[2]).toMatchObject({
    path: '/api/bots/b/secret-cards/m/save',
    body: { threadId: 't', value },
  });
});

it('distinguishes a value that was not saved from a bot that was not notified', async () => {
  // Both responses are for telling the bot. This target saves through saveCredential, not through
  // fetch.
  const sent = stubFetch({ status: 500 }, {});
  const refused = new EngineError(value, 500);
  // Rejects once and then falls back to the resolving default, so the second save works.
  const saveCredential = vi.fn(async () => {}).mockRejectedValueOnce(refused);
  const { engine } = show({ target: 'openaiApiKey' }, saveCredential);
  const field = save();
  expect((await screen.findByRole('alert')).textContent).toMatch(/^Tolva /);
  expect(engine.loadThread).not.toHaveBeenCalled();
  // A refused save must not tell the bot that a value was provided.
  expect(sent).toEqual([]);

  await vi.waitFor(() => expect(field.disabled).toBe(false));
  save();
  await screen.findByText('The value is saved, but the bot does not know yet.');
  fireEvent.click(await screen.findByRole('button', { name: 'Tell the bot' }));
  await screen.findByText('Saved · value hidden');
  expect(saveCredential).toHaveBeenCalledTimes(2);
  // The first "provided" failed with status 500 and the button sent the second. The count of 2
  // above is the refused save and the retry, so telling the bot again does not save again.
  expect(sent.map(({ path }) => path.split('/').at(-1))).toEqual(['provided', 'provided']);
  expect(JSON.stringify(sent)).not.toContain(value);
});

it('offers saved secrets, and closes if the request was already answered', async () => {
  // The pick is answered with 409, which the card must treat as a closed request rather than an
  // error to retry.
  stubFetch({ body: { choices: [{ id: 'i', name: 'Mail key' }] } }, { status: 409 });
  show({ target: 'customSecret' });
  fireEvent.click(await screen.findByRole('button', { name: 'Mail key' }));
  await screen.findByText('Request already closed');
});

it('sends no mailbox password without the e-mail address', async () => {
  const sent = stubFetch({});
  // No address is given, so the form stays blocked although save types a value.
  show({ target: 'customSecret', delivery: 'email' });
  save();
  await screen.findByText('Saved secret');
  expect(sent.every(({ path }) => path.includes('/saved?'))).toBe(true);
});

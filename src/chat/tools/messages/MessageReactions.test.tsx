/*
 * Checks that a click on a reaction shows at once, before the engine has answered, and what
 * happens once the answer arrives. The helper replaces the request function with one whose promise
 * stays open until the test calls respond. This lets a test look at the buttons both during and
 * after saving.
 */
import { cleanup, fireEvent, screen, waitFor } from '@testing-library/react';
import { afterEach, expect, it, vi } from 'vitest';
import type { Reaction } from '../../../engine/records/types';
import { makeMessage } from '../../../shell/engineState/testEngine';
import { createEngineWithMessages, makeChatParts, renderInChat } from '../../testing/testChat';
import { MessageReactions } from './MessageReactions';

afterEach(cleanup);

const [up, down] = ['\u{1F44D}', '\u{1F44E}'];
/**
 * The emoji defaults to thumbs up, so by('Olga') is a thumbs up from Olga.
 */
const by = (name: string, emoji = up): Reaction => ({ emoji, by: name });
const button = (name: string) => screen.getByRole<HTMLButtonElement>('button', { name });
const isPressed = (name: string) => button(name).getAttribute('aria-pressed') === 'true';

async function showReactions(reactions: Reaction[], answer: { status: number; body: object }) {
  const test = await createEngineWithMessages([]);
  // Does nothing until a request is made, because only then is there a promise to resolve.
  let respond = () => {};
  const send590 = vi.fn(
    (_path: string, _init: RequestInit) =>
      new Promise((resolve) => {
        respond = () => resolve({ ok: answer.status === 200, ...answer });
      }),
  );
  Object.assign(test.engine.api, { send590 });
  const message = makeMessage('m1', 1, { reactions });
  const shown = <MessageReactions message={message} threadId="t" />;
  renderInChat(shown, makeChatParts(test));
  // The wrapper reads the variable when it is called. Returning respond itself would hand out the
  // empty function from before the request.
  return { send590, respond: () => respond() };
}

it('changes the reaction of the user at once and keeps those of others', async () => {
  // The name "person" counts as the user, so the thumbs up has three votes and is pressed. Moving
  // the user's vote to thumbs down leaves two.
  const stored = [by('Olga'), by('Ivan'), by('person')];
  const { send590, respond } = await showReactions(stored, { status: 200, body: {} });
  expect(button('Helpful reply').textContent).toBe('3');
  expect(isPressed('Helpful reply')).toBe(true);
  fireEvent.click(button('Bad reply'));
  expect([isPressed('Helpful reply'), isPressed('Bad reply')]).toEqual([false, true]);
  expect(button('Helpful reply').textContent).toBe('2');
  expect(button('Helpful reply').disabled).toBe(true);
  // One request is enough to switch: it names the new emoji, and the old one is not removed
  // separately.
  expect(JSON.parse(`${send590.mock.calls[0]?.[1].body}`)).toEqual({ emoji: down, on: true });
  respond();
  await waitFor(() => expect(button('Bad reply').disabled).toBe(false));
  // The response contains no reactions, so the user's own one stays.
  expect(isPressed('Bad reply')).toBe(true);
});

it.each([
  [0, {}, 'No connection to Tolva.'],
  [500, { error: 'disk full' }, 'Reaction not saved: disk full'],
])('restores the previous reaction when saving fails (%i)', async (status, body, text) => {
  const { respond } = await showReactions([by('you')], { status, body });
  // The user already has this reaction, so the click removes it and the failure has to bring it
  // back.
  fireEvent.click(button('Helpful reply'));
  expect(isPressed('Helpful reply')).toBe(false);
  respond();
  expect((await screen.findByRole('alert')).textContent).toBe(text);
  expect(isPressed('Helpful reply')).toBe(true);
});

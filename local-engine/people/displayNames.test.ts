import { afterEach, expect, test } from 'vitest';
import { TestEngine } from '../testEngine';
import { TestVisitor } from './testVisitor';

let tolva: TestEngine;
afterEach(() => tolva.remove());

test.each([
  ['ada.lovelace+tolva@example.test', 'Ada Lovelace Tolva'],
  ['bob@example.test', 'Bob'],
  ['_@example.test', '_'],
])('the address %s gives the name %s until the user sets another one', async (email, name) => {
  tolva = await TestEngine.start();
  const visitor = new TestVisitor(tolva);
  await visitor.signIn(email);
  const readName = async () => (await visitor.session()).name;
  expect(await readName()).toBe(name);
  await visitor.call('PUT', 'auth/name', { name: ' Countess ' });
  expect(await readName()).toBe('Countess');
  await visitor.call('PUT', 'auth/name', { name: '' });
  expect(await readName()).toBe(name);
});

test('the owner of this computer has no name until they set one', async () => {
  tolva = await TestEngine.start();
  const readName = async () => (await tolva.call('GET', '/api/auth/session')).body.name;
  expect(await readName()).toBeUndefined();
  await tolva.call('PUT', '/api/auth/name', { name: 'Anna' });
  expect(await readName()).toBe('Anna');
});

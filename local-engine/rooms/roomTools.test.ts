import { afterEach, beforeEach, expect, test } from 'vitest';
import { NotesService } from '../integrations/connectors/testing/notesService';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import { Lending } from '../sharing/testSharing';
import { RoomClient, type SeenRoom } from './testRoom';

let lending: Lending;
let service: NotesService;
beforeEach(async () => {
  [lending, service] = await Promise.all([Lending.start(), NotesService.start()]);
});
afterEach(() => Promise.all([lending.remove(), service.stop()]));

test('a bot uses a service in a room only after the owner of the service approves, even to read', async () => {
  const { tolva, guest: ada, model, botId } = lending;
  const notes = { name: 'notes', type: 'http', url: service.url };
  await tolva.call('POST', '/api/mcp/servers', notes);
  await tolva.call('PATCH', '/api/mcp/servers/notes', { enabled: true });
  service.notes.push('Water the beans');

  // Ada owns the room. The bot, its model and its service belong to the owner of the engine.
  const { body } = await ada.call<{ room: SeenRoom }>('POST', '/api/rooms', { title: 'Garden' });
  const adasRoom = new RoomClient(body.room.id, ada, ada.headers, ada.accountId);
  const { body: invite } = await adasRoom.call('POST', '/invites', {});
  const code = new URL(String(invite.url)).pathname;
  await tolva.call('POST', '/api/bots/activate-code', { code, claim_id: 'one' });
  const ownersRoom = new RoomClient(adasRoom.roomId, tolva, {}, LOOPBACK_ACCOUNT);
  await ownersRoom.call('POST', '/participants', { kind: 'bot', id: botId, payer: 'bot_owner' });
  expect((await adasRoom.read()).bots[0]).toMatchObject({ payer: 'bot_owner', tools: ['notes'] });

  model.replies.push({ calls: [{ name: 'mcp__notes__read_notes', arguments: '{}' }] });
  await adasRoom.send('What is noted?', [botId]);
  const asked = (await adasRoom.waitUntilIdle()).messages.at(-1);
  expect(asked).toMatchObject({ turnState: 'awaiting_owner', decision: { kind: 'tool' } });
  expect(JSON.stringify(model.requests)).not.toContain('Water the beans');
  const decision = { approvalId: asked?.decision?.approvalId, decision: 'approved' };
  const path = `/turns/${asked?.turnId}/c9`;
  expect((await adasRoom.call('POST', path, decision)).body.code).toBe('not_yours');
  model.replies.push({ text: 'The beans want water.' });
  expect((await ownersRoom.call('POST', path, decision)).status).toBe(200);
  expect((await adasRoom.waitUntilIdle()).messages.at(-1)?.text).toContain('The beans want water.');
  expect(JSON.stringify(model.requests.at(-1))).toContain('Water the beans');
  expect((await adasRoom.read()).budget.usedUsd).toBe(0);
});

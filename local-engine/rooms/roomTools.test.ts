import { afterEach, beforeEach, expect, test } from 'vitest';
import { LOOPBACK_ACCOUNT } from '../people/sessions';
import { NotesService } from '../reach/connectors/testing/notesService';
import { Lending } from '../sharing/testSharing';
import { Seat, type SeenRoom } from './testRoom';

let lending: Lending;
let service: NotesService;
beforeEach(async () => {
  [lending, service] = await Promise.all([Lending.start(), NotesService.start()]);
});
afterEach(() => Promise.all([lending.remove(), service.stop()]));

test('a tool of somebody is used with the yes of that person alone, also for reading', async () => {
  const { tolva, guest: ada, model, botId } = lending;
  const notes = { name: 'notes', type: 'http', url: service.url };
  await tolva.call('POST', '/api/mcp/servers', notes);
  await tolva.call('PATCH', '/api/mcp/servers/notes', { enabled: true });
  service.notes.push('Water the beans');

  // The room is hers; the bot, its model and its service are his.
  const { body } = await ada.call<{ room: SeenRoom }>('POST', '/api/rooms', { title: 'Garden' });
  const hers = new Seat(body.room.id, ada, ada.headers, ada.accountId);
  const { body: invite } = await hers.call('POST', '/invites', {});
  const code = new URL(String(invite.url)).pathname;
  await tolva.call('POST', '/api/bots/activate-code', { code, claim_id: 'one' });
  const his = new Seat(hers.roomId, tolva, {}, LOOPBACK_ACCOUNT);
  await his.call('POST', '/participants', { kind: 'bot', id: botId, payer: 'bot_owner' });
  expect((await hers.read()).bots[0]).toMatchObject({ payer: 'bot_owner', tools: ['notes'] });

  model.replies.push({ calls: [{ name: 'mcp__notes__read_notes', arguments: '{}' }] });
  await hers.say('What is noted?', [botId]);
  const asked = (await hers.quiet()).messages.at(-1);
  expect(asked).toMatchObject({ turnState: 'awaiting_owner', decision: { kind: 'tool' } });
  expect(JSON.stringify(model.asked)).not.toContain('Water the beans');
  const decision = { approvalId: asked?.decision?.approvalId, decision: 'approved' };
  const path = `/turns/${asked?.turnId}/c9`;
  expect((await hers.call('POST', path, decision)).body.code).toBe('not_yours');
  model.replies.push({ text: 'The beans want water.' });
  expect((await his.call('POST', path, decision)).status).toBe(200);
  expect((await hers.quiet()).messages.at(-1)?.text).toContain('The beans want water.');
  expect(JSON.stringify(model.asked.at(-1))).toContain('Water the beans');
  // His own money, outside the budget of the room.
  expect((await hers.read()).budget.usedUsd).toBe(0);
});

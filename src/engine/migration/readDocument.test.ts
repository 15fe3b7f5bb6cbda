import { expect, it } from 'vitest';
import { migrationToPackage } from '../../migration/converters/migrationToPackage';
import { MIGRATION_FORMAT, type MigrationDocument } from './migrationDocument';
import { readMigrationDocument, readThread } from './readDocument';

it('imports an agent with incomplete skills, connections and schedules', () => {
  const agent = {
    name: 'Ada',
    skills: [{ name: 'Offers' }, { instructions: 'Write kindly.' }],
    connections: [{ kind: 'oauth_app' }],
    routines: [{ trigger_kind: 'schedule', schedule_cron: '0 9 * * *' }],
  };
  const document = readMigrationDocument({ format: MIGRATION_FORMAT, agents: [agent] });
  const { agents } = migrationToPackage(document as MigrationDocument, new Set()).document.package;
  expect(agents).toMatchObject([{ name: 'Ada', skills: ['skill-1'] }]);
  expect(document?.agents[0]?.connections[0]?.name).toBe('connection-1');
});

it('reads texts that are none as empty, because the engine stores them', () => {
  const skill = { name: 'Tea', instructions: 'Steep.', file_name: true };
  const agent = { name: 'Ada', soul: 5, skills: [skill], shortened: 0 };
  const value = { format: MIGRATION_FORMAT, source: { channel: true }, agents: [agent] };
  expect(readMigrationDocument(value)).toMatchObject({
    source: { channel: 'prompt_export' },
    agents: [{ soul: '', skills: [{ file_name: '' }], shortened: [] }],
  });
});

it('reads chats with times in nanoseconds, and leaves out impossible times', () => {
  const messages = [1.7e18, 1e300].map((at) => ({ role: 'user', text: 'Tea?', at }));
  const thread = { source_thread_id: 'a', created_at: 1e300, updated_at: 1.7e18, messages };
  const read = readThread(thread, 'ada');
  expect(read).toMatchObject({ updated_at: 1.7e12, messages: [{ at: 1.7e12 }, { at: 0 }] });
  expect(read).not.toHaveProperty('created_at');
});

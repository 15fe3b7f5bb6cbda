// @vitest-environment jsdom
import { beforeEach, describe, expect, it } from 'vitest';
import { applyLanguage } from '../../i18n/translate';
import { deviceStorage } from '../deviceStorage';
import { sharedBotsKey } from '../sharedBots';
import { normalizeBot } from './bot';
import { normalizeThread } from './thread';

const sent = { id: 'b1', threadId: 't1', name: 'Ann' };
const read = (fields: object) => normalizeBot({ ...sent, ...fields });

beforeEach(() => deviceStorage.remove(sharedBotsKey));

it('fills in defaults for missing fields', () => {
  expect(read({})).toStrictEqual({
    id: 'b1',
    threadId: 't1',
    name: 'Ann',
    description: '',
    isDefault: false,
    tasks: [],
    messages: [],
    hasMore: false,
    busy: false,
    fallback: [],
    voice656: {
      speakReplies: false,
      voiceNotes: true,
      voicePlaybackRate: null,
      voiceNoteEveryReply: null,
      liveOverride: null,
    },
  });
  expect(read({ threadId: '' })).toBeNull();
  expect(read({ id: null })).toBeNull();
});

describe('the default bot', () => {
  it.each<[string, object, boolean]>([
    ['by its flag', { defaultBot: 1 }, true],
    ['by the name of its predecessor', { name: ' Open Kova Bot ' }, true],
    ['a shared bot of that name', { name: 'KovaBot', shared: {} }, false],
    ['a bot remembered as shared', { id: 'gift', defaultBot: true }, false],
    ['a bot no longer shared', { id: 'gift', defaultBot: true, shared: null }, true],
    ['an id that every object has', { id: 'constructor', defaultBot: true }, true],
  ])('is recognized correctly: %s', (_case, fields, isDefault) => {
    deviceStorage.write(sharedBotsKey, '{"gift": {"kind": "gift"}}');
    expect(read(fields)?.isDefault).toBe(isDefault);
  });

  it('gets the name, description and greeting of the product', () => {
    const introduction = { id: 'm', role: 'bot', text: 'I am Kova', helperIntro: true };
    const bot = read({ defaultBot: true, description: 'Old', messages: [introduction] });
    expect(bot).toMatchObject({
      name: 'Tolva',
      description: 'A personal concierge for everyday tasks and focused conversations.',
    });
    expect(bot?.messages[0]?.text).toMatch(/^Здравствуйте/);
  });
});

it('uses the description in the page language if the engine provides it', () => {
  const told = { description: 'Research', descriptions: { en: 'Research', ru: 'Исследования' } };
  expect(read(told)?.description).toBe('Research');
  applyLanguage('ru');
  expect(read(told)?.description).toBe('Исследования');
  expect(read({ description: 'Knits' })?.description).toBe('Knits');
  applyLanguage('en');
});

describe('the settings of a bot', () => {
  const model = { instanceId: 'i', model: 'm' };

  it.each<[string, object, object]>([
    [
      'five models to fall back on',
      { fallback: [{ instanceId: 'i' }, ...Array(7).fill(model)] },
      { fallback: Array(5).fill(model) },
    ],
    [
      'a model told in the older way',
      { engine: 'e', model: 'm', modelSelection: { model: 'm' } },
      { legacyEngineSeq81: 'e', legacyModelSeq81: 'm' },
    ],
    [
      'all servers are not the same as none',
      { mcpServers: null, approvalGrant: null, shared: null },
      { mcpServers: null, approvalGrant: null, shared: null },
    ],
    [
      'who lends it, and until when',
      { shared: { grant_id: 'g', sponsor_display_name: 'Anna', expires_at: 1_800_000_000_000 } },
      { shared: { grantId: 'g', endsAt: 1_800_000_000_000, share: { sponsor: 'Anna' } } },
    ],
    [
      'names of servers and tools are never cleaned',
      { mcpServers: ['composio-gmail', '', 7, {}], toolsOff: ['Kova  Bot'] },
      { mcpServers: ['composio-gmail', '7'], toolsOff: ['Kova  Bot'] },
    ],
    [
      'the voice of its own',
      { voiceNotes: false, liveOverride: { provider: 'fish', fishAgentId: '' } },
      { voice656: { voiceNotes: false, liveOverride: { provider: 'fish' } } },
    ],
    [
      'folders',
      { projects: [{ name: 'lost' }, { id: 'p', emoji: 4 }] },
      { projects: [{ id: 'p', name: '—', emoji: '' }] },
    ],
    [
      'a name that cannot be shown as it is',
      { name: 'Composio  helper' },
      { name: 'Connections helper', rawName: 'Composio  helper' },
    ],
    ['an archived bot', { hidden: 1, movedTo: {} }, { hidden: true, movedAway: true }],
    ['counts', { threadCounts: { open: 3, runs: '4' } }, { threadCounts: { open: 3, runs: 0 } }],
  ])('reads the fields of a bot: %s', (_case, fields, expected) => {
    expect(read(fields)).toMatchObject(expected);
  });

  it.each<[string, object]>([
    ['legacyEngineSeq81', { engine: 'e', model: 'm', modelSelection: model }],
    ['computer', { computer: 'mainframe' }],
    ['approvalMode', { approvalMode: 'never' }],
    ['approvalGrant', { approvalGrant: {} }],
    ['mcpServers', {}],
    ['toolsOff', { toolsOff: [] }],
    ['browser', { browser: 'yes' }],
  ])('leaves out %s if it is missing, invalid or obsolete', (name, fields) => {
    expect(read(fields)).not.toHaveProperty(name);
  });
});

describe('a thread', () => {
  it.each<[string, object, object]>([
    ['the main one', { title: 'Main' }, { title: 'Main chat' }],
    ['one that is only called so', { title: 'main' }, { title: 'main' }],
    ['one that was opened in Russian', { title: 'Новый диалог' }, { title: 'New thread' }],
    ['one without a title', {}, { title: 'Thread', createdAt: 0, busy: false }],
    ['one whose computer waits', { activity: 'parked.computer' }, { busy: true }],
    ['a run of a routine', { routineId: 'r' }, { automation: true }],
    [
      'one that needs the person',
      { needsYou: true, isPinned: true },
      { waiting: true, pinned: true },
    ],
    [
      'its own settings',
      { surface: 'vm', surfaceSource: 'user', approvalMode: 'full', autoApprove: false },
      { surface: 'vm', surfaceSource: 'user', approvalMode: 'full', autoApprove: false },
    ],
  ])('reads %s', (_case, fields, expected) => {
    expect(normalizeThread({ threadId: 't', ...fields })).toMatchObject(expected);
  });

  it('is left out of its bot if it has no ID', () => {
    const bot = read({ activity: 'parked.computer', tasks: [{ title: 'x' }, { threadId: 't' }] });
    expect(bot?.tasks.map((thread) => thread.threadId)).toEqual(['t']);
    expect(bot?.busy).toBe(false);
  });

  it('ignores the surface "off", which only bots support', () => {
    expect(normalizeThread({ threadId: 't', surface: 'off' })).not.toHaveProperty('surface');
  });
});

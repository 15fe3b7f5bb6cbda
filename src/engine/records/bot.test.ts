// @vitest-environment jsdom
import { beforeEach, describe, expect, it } from 'vitest';
import { applyLanguage } from '../../i18n/translate';
import { deviceStorage } from '../deviceStorage';
import { sharedBotsKey } from '../sharedBots';
import { normalizeBot } from './bot';
import { normalizeThread } from './thread';

/**
 * The smallest useful record: `normalizeBot()` needs both IDs, and the name keeps the fallback
 * name out of the results.
 */
const sent = { id: 'b1', threadId: 't1', name: 'Ann' };
/**
 * Later fields win, so a case can also replace an ID of `sent`, as `{ id: 'gift' }` does.
 */
const read = (fields: object) => normalizeBot({ ...sent, ...fields });

// The cases for the default bot write to this key. A leftover entry would make a later bot with
// the same ID count as shared.
beforeEach(() => deviceStorage.remove(sharedBotsKey));

it('fills in defaults for missing fields', () => {
  // `toStrictEqual()` also fails on a key whose value is undefined, so optional fields such as
  // `shared` have to be absent. `rawName` is absent because "Ann" comes through unchanged.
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
  // Without both IDs there is no bot at all, not one with defaults.
  expect(read({ threadId: '' })).toBeNull();
  expect(read({ id: null })).toBeNull();
});

describe('the default bot', () => {
  // The cases follow the order of the checks in `isDefaultBot()`. A `shared` object rules the bot
  // out, and an explicit null overrules what the device remembers. The ID "constructor" makes sure
  // that a property which every object inherits does not count as a remembered bot.
  it.each<[string, object, boolean]>([
    ['by its flag', { defaultBot: 1 }, true],
    ['by the name "Open Kova Bot"', { name: ' Open Kova Bot ' }, true],
    ['not if a bot with the name "KovaBot" is shared', { name: 'KovaBot', shared: {} }, false],
    ['not if this device remembers it as shared', { id: 'gift', defaultBot: true }, false],
    ['even if it was shared before', { id: 'gift', defaultBot: true, shared: null }, true],
    [
      'with an ID that is also a built-in property name',
      { id: 'constructor', defaultBot: true },
      true,
    ],
  ])('is recognized correctly: %s', (_case, fields, isDefault) => {
    // Written for all cases, but it matters just for those with the ID "gift".
    deviceStorage.write(sharedBotsKey, '{"gift": {"kind": "gift"}}');
    expect(read(fields)?.isDefault).toBe(isDefault);
  });

  it('gets the name, description and greeting of the product', () => {
    // The name, description and greeting sent here all differ from the expected ones, so the test
    // fails if any of them is passed through.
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
  const withDescriptions = {
    description: 'Research',
    descriptions: { en: 'Research', ru: 'Исследования' },
  };
  // The description is chosen while the record is read, so the same record is read again after the
  // language changes.
  expect(read(withDescriptions)?.description).toBe('Research');
  applyLanguage('ru');
  expect(read(withDescriptions)?.description).toBe('Исследования');
  // Without `descriptions` the plain description is used, even if the page is in Russian.
  expect(read({ description: 'Knits' })?.description).toBe('Knits');
  // The language is shared by the whole module, and the thread titles below are expected in
  // English.
  applyLanguage('en');
});

describe('the settings of a bot', () => {
  const model = { instanceId: 'i', model: 'm' };

  // In the first case one of eight models lacks its `model`. Five are still expected, so the limit
  // counts the valid ones and not the entries that were sent. In the case of the older format,
  // `modelSelection` has no `instanceId`, which is why the older pair is used.
  it.each<[string, object, object]>([
    [
      'at most five valid fallback models',
      { fallback: [{ instanceId: 'i' }, ...Array(7).fill(model)] },
      { fallback: Array(5).fill(model) },
    ],
    [
      'a model in the older format',
      { engine: 'e', model: 'm', modelSelection: { model: 'm' } },
      { legacyEngineSeq81: 'e', legacyModelSeq81: 'm' },
    ],
    [
      'null for the MCP servers is kept',
      { mcpServers: null, approvalGrant: null, shared: null },
      { mcpServers: null, approvalGrant: null, shared: null },
    ],
    [
      'the sponsor and end of a shared bot',
      { shared: { grant_id: 'g', sponsor_display_name: 'Anna', expires_at: 1_800_000_000_000 } },
      { shared: { grantId: 'g', endsAt: 1_800_000_000_000, share: { sponsor: 'Anna' } } },
    ],
    [
      'names of servers and tools stay unchanged',
      { mcpServers: ['composio-gmail', '', 7, {}], toolsOff: ['Kova  Bot'] },
      { mcpServers: ['composio-gmail', '7'], toolsOff: ['Kova  Bot'] },
    ],
    [
      'the voice settings',
      { voiceNotes: false, liveOverride: { provider: 'fish', fishAgentId: '' } },
      { voice656: { voiceNotes: false, liveOverride: { provider: 'fish' } } },
    ],
    [
      'folders',
      { projects: [{ name: 'lost' }, { id: 'p', emoji: 4 }] },
      { projects: [{ id: 'p', name: '—', emoji: '' }] },
    ],
    [
      'a name in which "Composio" is replaced',
      { name: 'Composio  helper' },
      { name: 'Connections helper', rawName: 'Composio  helper' },
    ],
    ['an archived bot', { hidden: 1, movedTo: {} }, { hidden: true, movedAway: true }],
    [
      'thread counts',
      { threadCounts: { open: 3, runs: '4' } },
      { threadCounts: { open: 3, runs: 0 } },
    ],
  ])('reads the fields of a bot: %s', (_case, fields, expected) => {
    // `toMatchObject()` ignores fields that are not listed, but an array has to match in length,
    // so entries that should have been dropped still fail a case.
    expect(read(fields)).toMatchObject(expected);
  });

  // A missing `mcpServers` and an empty `toolsOff` leave no key behind. This differs from null,
  // which is kept for the servers in a case above.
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
  // Titles are compared exactly: "Main" is replaced, "main" is not.
  it.each<[string, object, object]>([
    ['the main thread', { title: 'Main' }, { title: 'Main chat' }],
    ['a thread with the title "main" in lower case', { title: 'main' }, { title: 'main' }],
    ['a thread with the Russian default title', { title: 'Новый диалог' }, { title: 'New thread' }],
    ['a thread without a title', {}, { title: 'Thread', createdAt: 0, busy: false }],
    ['a thread that waits for a computer', { activity: 'parked.computer' }, { busy: true }],
    ['a thread created by a routine', { routineId: 'r' }, { automation: true }],
    [
      'a pinned thread that waits for the user',
      { needsYou: true, isPinned: true },
      { waiting: true, pinned: true },
    ],
    [
      'a thread with its own settings',
      { surface: 'vm', surfaceSource: 'user', approvalMode: 'full', autoApprove: false },
      { surface: 'vm', surfaceSource: 'user', approvalMode: 'full', autoApprove: false },
    ],
  ])('reads the fields of %s', (_case, fields, expected) => {
    expect(normalizeThread({ threadId: 't', ...fields })).toMatchObject(expected);
  });

  it('is left out of its bot if it has no ID', () => {
    // "parked.computer" makes a thread busy, but a bot counts as busy just by its own flag or by
    // the activity "working".
    const bot = read({ activity: 'parked.computer', tasks: [{ title: 'x' }, { threadId: 't' }] });
    expect(bot?.tasks.map((thread) => thread.threadId)).toEqual(['t']);
    expect(bot?.busy).toBe(false);
  });

  it('ignores the surface "off", which only bots support', () => {
    // The same value is valid for the `computer` field of a bot, so the two lists of kinds must
    // stay separate.
    expect(normalizeThread({ threadId: 't', surface: 'off' })).not.toHaveProperty('surface');
  });
});

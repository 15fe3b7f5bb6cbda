import { deviceStorage, deviceStorageKeys } from '../../../engine/deviceStorage';
import type { Bot, Session } from '../../../engine/records/types';
import { areas } from '../../../engine/setAside';
import { translate } from '../../../i18n/translate';
import type { InnerContext } from '../context';
import { readReasoningStore } from '../live/reasoning';
import { readPartials } from '../live/stopped';
import { readFollowUps } from '../sending/followUpStorage';
import { watch } from '../watch';
import { personNamed, personOf } from './keepApart';
import { type Divided, divide, mergeStored } from './ownEntries';

/** Said of a message that was not sent before its writer had to sign in anew. */
export const leftBehindText = () => translate('Осталось неотправленным с прошлого входа.');

/** What would be sent by itself waits for a press. */
const heldBack: Record<string, () => object> = {
  'tolva-under-way-v1': () => ({ status: 'failed', lastError: leftBehindText() }),
  'tolva-follow-ups-v1': () => ({ refusal: leftBehindText() }),
};

function holdBack(key: string, text: string): string {
  const change = heldBack[key]?.();
  if (!change) return text;
  return JSON.stringify(JSON.parse(text).map((message: object) => ({ ...message, ...change })));
}

interface Entry {
  /** Where it stands now. */
  name: string;
  area: (typeof areas)[number];
  key: string;
  text: string;
}

/** All that was set aside for others than this person, by the name under which it was. */
function readShelves(person: string): Map<string, Entry[]> {
  const shelves = new Map<string, Entry[]>();
  for (const name of deviceStorageKeys()) {
    const [, owner = '', place, key] =
      /^tolva\.aside\.([^.]+)\.([a-z]+)\d*:(.*)$/s.exec(name) ?? [];
    const area = areas.find((other) => other.name === place);
    const text = deviceStorage.read(name);
    if (!area || key === undefined || text === null || owner === person) continue;
    shelves.set(owner, [...(shelves.get(owner) ?? []), { name, area, key, text }]);
  }
  return shelves;
}

/** One text after the other, so that a full storage needs no room for two copies. */
function moveBack({ name, area, key, text }: Entry, own: string, rest: string | null): boolean {
  const merged = mergeStored(area.storage.read(key), holdBack(key, own));
  if (merged === null) return false;
  if (rest === null) deviceStorage.remove(name);
  else deviceStorage.write(name, rest);
  if (area.storage.write(key, merged)) return true;
  deviceStorage.write(name, text);
  return false;
}

/** Whether a bot or a thread of somebody else is left over. */
const namesAnother = ({ key }: Entry, { own, rest }: Divided) =>
  rest !== null &&
  (own !== null || key.includes('pinned-bots') || /"(botId|threadId)":"./.test(rest));

/**
 * Earlier versions took the label of a device for its person, and everybody in one browser has the same.
 * Whose something is show the bots and threads that it names: each belongs to one account. What names
 * none goes with the rest when nothing of the rest is anybody else's. Answers whether something has come
 * back.
 */
export function reclaim(session: Session, bots: Bot[]): boolean {
  const person = personOf(session);
  const ids = bots.flatMap(({ id, tasks }) => [id, ...tasks.map(({ threadId }) => threadId)]);
  const isOwn = (text: string) => ids.some((id) => text.includes(id));
  const label = session.kind === 'session' ? session.label : '';
  // Nobody else has the same one.
  const address = label.includes('@') ? personNamed(label) : null;
  let hasComeBack = false;
  for (const [owner, entries] of readShelves(person)) {
    const parts = entries.map((entry) => {
      const whole = { own: entry.text, rest: null };
      return { entry, whole, ...(isOwn(entry.key) ? whole : divide(entry.text, isOwn)) };
    });
    const isAllOwn =
      parts.some(({ own }) => own !== null) &&
      !parts.some((part) => namesAnother(part.entry, part));
    for (const part of parts) {
      const { own, rest } = isAllOwn || owner === address ? part.whole : part;
      if (own !== null && moveBack(part.entry, own, rest)) hasComeBack = true;
    }
  }
  return hasComeBack;
}

/** Looks once for each person, as soon as their bots are known. */
export function reclaimOnce({ core, outside }: InnerContext): () => void {
  let last: string | null = null;
  const look = () => {
    const { session, authPhase, loading, allBots } = core.get();
    if (!session || authPhase !== 'connected' || loading || allBots.length === 0) return;
    const person = personOf(session);
    if (person === last) return;
    last = person;
    if (!reclaim(session, allBots)) return;
    core.set(({ localQueue, reasoningStore, stoppedPartials }) => {
      const known = new Set([...localQueue, ...stoppedPartials].map((one) => JSON.stringify(one)));
      const isNew = (one: object) => !known.has(JSON.stringify(one));
      const held = readFollowUps(outside.tab).filter(({ refusal }) => refusal === leftBehindText());
      return {
        localQueue: [...localQueue, ...held.filter(isNew)],
        reasoningStore: { ...readReasoningStore(outside.tab), ...reasoningStore },
        stoppedPartials: [...readPartials(outside.tab).filter(isNew), ...stoppedPartials],
      };
    });
    window.dispatchEvent(new StorageEvent('storage'));
  };
  look();
  return watch(core, ['session', 'authPhase', 'loading', 'allBots'], look);
}

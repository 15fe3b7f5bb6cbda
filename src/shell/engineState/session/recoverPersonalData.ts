import { deviceStorage, deviceStorageKeys } from '../../../engine/deviceStorage';
import type { Bot, Session } from '../../../engine/records/types';
import { storageAreas } from '../../../engine/storageStash';
import { translate } from '../../../i18n/translate';
import type { InnerContext } from '../context';
import { readReasoningStore } from '../live/reasoning';
import { readStoppedPartials } from '../live/stoppedAnswers';
import { readFollowUps } from '../sending/followUpStorage';
import { watch } from '../watch';
import { getPersonId, hashPersonLabel } from './personalStorage';
import { mergeStoredEntries, type SplitEntries, splitEntries } from './storedEntries';

/** The error text of a message that was not sent before its author had to sign in again. */
export const getUnsentText = () => translate('Осталось неотправленным с прошлого входа.');

/** Restored messages are marked as failed, so that they are sent only when the user asks for it. */
const manualSendChanges: Record<string, () => object> = {
  'tolva-under-way-v1': () => ({ status: 'failed', lastError: getUnsentText() }),
  'tolva-follow-ups-v1': () => ({ refusal: getUnsentText() }),
};

function preventAutomaticSend(key: string, text: string): string {
  const change = manualSendChanges[key]?.();
  if (!change) return text;
  return JSON.stringify(JSON.parse(text).map((message: object) => ({ ...message, ...change })));
}

interface ArchivedEntry {
  /** The key under which the entry is archived now. */
  name: string;
  area: (typeof storageAreas)[number];
  key: string;
  text: string;
}

/** Reads everything that is archived for other person ids, by id. */
function readArchives(person: string): Map<string, ArchivedEntry[]> {
  const archives = new Map<string, ArchivedEntry[]>();
  for (const name of deviceStorageKeys()) {
    const [, owner = '', place, key] =
      /^tolva\.aside\.([^.]+)\.([a-z]+)\d*:(.*)$/s.exec(name) ?? [];
    const area = storageAreas.find((other) => other.name === place);
    const text = deviceStorage.read(name);
    if (!area || key === undefined || text === null || owner === person) continue;
    archives.set(owner, [...(archives.get(owner) ?? []), { name, area, key, text }]);
  }
  return archives;
}

/** Moves one text at a time, so that an almost full storage does not need room for two copies. */
function restoreEntry(
  { name, area, key, text }: ArchivedEntry,
  own: string,
  rest: string | null,
): boolean {
  const merged = mergeStoredEntries(area.storage.read(key), preventAutomaticSend(key, own));
  if (merged === null) return false;
  if (rest === null) deviceStorage.remove(name);
  else deviceStorage.write(name, rest);
  if (area.storage.write(key, merged)) return true;
  deviceStorage.write(name, text);
  return false;
}

/** Whether the remaining entries belong to a bot or a thread of another person. */
const hasForeignIds = ({ key }: ArchivedEntry, { own, rest }: SplitEntries) =>
  rest !== null &&
  (own !== null || key.includes('pinned-bots') || /"(botId|threadId)":"./.test(rest));

/**
 * Earlier versions used the session label as the person's id, and everybody in one browser had
 * the same label. This function finds a person's data by the ids of their bots and threads, since
 * each of them belongs to one account. Data without such ids is restored too if none of the
 * remaining data belongs to another person. Returns whether anything was restored.
 */
export function recoverPersonalData(session: Session, bots: Bot[]): boolean {
  const person = getPersonId(session);
  const ids = bots.flatMap(({ id, tasks }) => [id, ...tasks.map(({ threadId }) => threadId)]);
  const isOwn = (text: string) => ids.some((id) => text.includes(id));
  const label = session.kind === 'session' ? session.label : '';
  // Earlier versions may have stored the data under the e-mail address. An address belongs to one
  // person only, so this data can be restored without further checks.
  const address = label.includes('@') ? hashPersonLabel(label) : null;
  let hasRestored = false;
  for (const [owner, entries] of readArchives(person)) {
    const parts = entries.map((entry) => {
      const whole = { own: entry.text, rest: null };
      return { entry, whole, ...(isOwn(entry.key) ? whole : splitEntries(entry.text, isOwn)) };
    });
    const isAllOwn =
      parts.some(({ own }) => own !== null) &&
      !parts.some((part) => hasForeignIds(part.entry, part));
    for (const part of parts) {
      const { own, rest } = isAllOwn || owner === address ? part.whole : part;
      if (own !== null && restoreEntry(part.entry, own, rest)) hasRestored = true;
    }
  }
  return hasRestored;
}

/** Runs once for each person, as soon as their bots are loaded. */
export function recoverOnSignIn({ core, environment }: InnerContext): () => void {
  let last: string | null = null;
  const check = () => {
    const { session, authPhase, loading, allBots } = core.get();
    if (!session || authPhase !== 'connected' || loading || allBots.length === 0) return;
    const person = getPersonId(session);
    if (person === last) return;
    last = person;
    if (!recoverPersonalData(session, allBots)) return;
    core.set(({ localQueue, reasoningStore, stoppedPartials }) => {
      const known = new Set([...localQueue, ...stoppedPartials].map((one) => JSON.stringify(one)));
      const isNew = (one: object) => !known.has(JSON.stringify(one));
      const held = readFollowUps(environment.tab).filter(
        ({ refusal }) => refusal === getUnsentText(),
      );
      return {
        localQueue: [...localQueue, ...held.filter(isNew)],
        reasoningStore: { ...readReasoningStore(environment.tab), ...reasoningStore },
        stoppedPartials: [
          ...readStoppedPartials(environment.tab).filter(isNew),
          ...stoppedPartials,
        ],
      };
    });
    window.dispatchEvent(new StorageEvent('storage'));
  };
  check();
  return watch(core, ['session', 'authPhase', 'loading', 'allBots'], check);
}

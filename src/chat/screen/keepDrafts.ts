import { type ComposerState, returnToDraft, setDraft } from '../../composer';
import { deviceStorage, deviceStorageKeys } from '../../engine/deviceStorage';
import type { Session } from '../../engine/records/types';
import { getPersonId } from '../../shell/engineState/session/personalStorage';
import { findBotByThread } from '../../shell/engineState/threads/bots';
import type { EngineState } from '../../shell/engineState/types';
import { draftKey, readDraft, writeDraft } from './drafts';

const writeDelayMs = 300;

const lastAccountKey = 'tolva.draft-account.v1';

/** What each composer held when its chat left the screen: it may be written into meanwhile. */
const lastKept = new WeakMap<ComposerState, Record<string, string>>();

/** Earlier versions named accounts after an address or the device. A thread belongs to one account, so
 * nobody else has written what waits in it. */
export function adoptDraft(place: string): void {
  if (deviceStorage.read(place) !== null) return;
  const accounts = /^tolva\.draft\.v1\.(session|loopback)-/;
  const thread = place.replace(/^tolva\.draft\.v1\.[^.]*/, '');
  const key = deviceStorageKeys().find((name) => accounts.test(name) && name.endsWith(thread));
  const text = key && deviceStorage.read(key);
  if (!text) return;
  deviceStorage.remove(key);
  if (!deviceStorage.write(place, text)) deviceStorage.write(key, text);
}

function accountName(session: Session): string {
  const person = getPersonId(session);
  return person === 'owner' ? 'loopback-' : `session-${person}`;
}

/**
 * Whose drafts these are: on a shared computer each person sees only his own. While the engine is
 * away, nobody but the last person can have opened the workspace.
 */
function accountOf(engine: EngineState): string {
  const { session } = engine.get();
  const last = deviceStorage.read(lastAccountKey);
  if (!session) return last ?? 'anon-';
  const account = accountName(session);
  if (last !== account) deviceStorage.write(lastAccountKey, account);
  return account;
}

/** Where this person's draft of a thread stands; nothing while the bot of the thread is unknown. */
export function placeOfDraft(engine: EngineState, threadId: string): string | undefined {
  const { allBots, selection } = engine.get();
  const isOpen = selection?.threadId === threadId;
  const botId = isOpen ? selection.botId : findBotByThread(allBots, threadId)?.id;
  return botId && draftKey(accountOf(engine), `${botId}/${threadId}`);
}

/**
 * Keeps what is written in each thread on this device, and brings it back when the thread is
 * opened again. Returns the end of it.
 */
export function keepDrafts(engine: EngineState, composer: ComposerState): () => void {
  let openPlace = '';
  let openThreadId = '';
  let drafts = lastKept.get(composer) ?? {};
  const pending = new Map<string, string>();
  let timer: ReturnType<typeof setTimeout> | undefined;

  const flush = () => {
    clearTimeout(timer);
    for (const [place, text] of pending) writeDraft(place, text);
    pending.clear();
  };

  const open = () => {
    const threadId = engine.get().selection?.threadId;
    const place = threadId && placeOfDraft(engine, threadId);
    if (!place || place === openPlace) return;
    flush();
    openPlace = place;
    const isOtherAccount = openThreadId === threadId;
    openThreadId = threadId;
    adoptDraft(place);
    const written = composer.get().drafts[threadId];
    const stored = readDraft(place);
    if (!stored || stored === written) return;
    if (written === undefined) setDraft(composer, threadId, stored);
    // What was written before the account was known must not replace its draft.
    else if (isOtherAccount) returnToDraft(composer, threadId, stored);
  };

  const keep = () => {
    const before = drafts;
    ({ drafts } = composer.get());
    if (drafts === before) return;
    for (const [threadId, text] of Object.entries(drafts)) {
      const place = text !== before[threadId] && placeOfDraft(engine, threadId);
      if (place) pending.set(place, text);
    }
    clearTimeout(timer);
    // A sent or deleted text must not come back, whatever happens to the page now.
    if ([...pending.values()].some((text) => text.trim() === '')) flush();
    else timer = setTimeout(flush, writeDelayMs);
  };

  open();
  keep();
  const stops = [engine.subscribe(open), composer.subscribe(keep)];
  window.addEventListener('pagehide', flush);
  return () => {
    flush();
    lastKept.set(composer, drafts);
    for (const stop of stops) stop();
    window.removeEventListener('pagehide', flush);
  };
}

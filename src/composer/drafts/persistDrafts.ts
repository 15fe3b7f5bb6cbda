import { deviceStorage } from '../../engine/deviceStorage';
import type { Session } from '../../engine/records/types';
import { getPersonId } from '../../shell/engineState/session/personalStorage';
import { findBotByThread } from '../../shell/engineState/threads/bots';
import type { EngineState } from '../../shell/engineState/types';
import { prependToDraft, setDraft } from '../composerState';
import type { ComposerState } from '../types';
import { draftKey, readDraft, writeDraft } from './storedText';

const WRITE_DELAY_MS = 300;

const lastAccountKey = 'tolva.draft-account.v1';

/**
 * The drafts of each composer when its chat was last closed. Comparing them with the current
 * drafts shows what other screens have changed since then.
 */
const lastSavedDrafts = new WeakMap<ComposerState, Record<string, string>>();

function getAccountName(session: Session): string {
  const person = getPersonId(session);
  return person === 'owner' ? 'loopback-' : `session-${person}`;
}

/**
 * Returns the account that owns the drafts, so that people on a shared computer see only their
 * own. While the engine is unreachable, this is the last account, because no other user can sign
 * in.
 */
function getDraftAccount(engine: EngineState): string {
  const { session } = engine.get();
  const last = deviceStorage.read(lastAccountKey);
  if (!session) return last ?? 'anon-';
  const account = getAccountName(session);
  if (last !== account) deviceStorage.write(lastAccountKey, account);
  return account;
}

/**
 * Returns the storage key of a thread's draft. Undefined while the bot of the thread is unknown.
 */
export function getDraftKey(engine: EngineState, threadId: string): string | undefined {
  const { allBots, selection } = engine.get();
  const isOpen = selection?.threadId === threadId;
  const botId = isOpen ? selection.botId : findBotByThread(allBots, threadId)?.id;
  return botId && draftKey(getDraftAccount(engine), `${botId}/${threadId}`);
}

/**
 * Saves the draft of each thread on this device, and restores it when the thread is opened again.
 * Returns a function that stops this.
 */
export function persistDrafts(engine: EngineState, composer: ComposerState): () => void {
  let openKey = '';
  let openThreadId = '';
  let drafts = lastSavedDrafts.get(composer) ?? {};
  const pending = new Map<string, string>();
  let timer: ReturnType<typeof setTimeout> | undefined;

  const flush = () => {
    clearTimeout(timer);
    for (const [storageKey, text] of pending) writeDraft(storageKey, text);
    pending.clear();
  };

  const restoreDraft = () => {
    const threadId = engine.get().selection?.threadId;
    const storageKey = threadId && getDraftKey(engine, threadId);
    if (!storageKey || storageKey === openKey) return;
    flush();
    openKey = storageKey;
    const isOtherAccount = openThreadId === threadId;
    openThreadId = threadId;
    const current = composer.get().drafts[threadId];
    const stored = readDraft(storageKey);
    if (!stored || stored === current) return;
    if (current === undefined) {
      // A text that was only restored is not saved again. It may belong to another tab.
      drafts = { ...drafts, [threadId]: stored };
      setDraft(composer, threadId, stored);
    }
    // Merges the stored draft with a text that was typed before the account was known.
    else if (isOtherAccount) prependToDraft(composer, threadId, stored);
  };

  const scheduleSave = () => {
    const before = drafts;
    ({ drafts } = composer.get());
    if (drafts === before) return;
    for (const [threadId, text] of Object.entries(drafts)) {
      const storageKey = text !== before[threadId] && getDraftKey(engine, threadId);
      if (storageKey) pending.set(storageKey, text);
    }
    clearTimeout(timer);
    // A sent or deleted text is removed from the storage at once, so that it cannot come back
    // after a reload.
    if ([...pending.values()].some((text) => text.trim() === '')) flush();
    else timer = setTimeout(flush, WRITE_DELAY_MS);
  };

  restoreDraft();
  scheduleSave();
  const unsubscribers = [engine.subscribe(restoreDraft), composer.subscribe(scheduleSave)];
  window.addEventListener('pagehide', flush);
  return () => {
    flush();
    lastSavedDrafts.set(composer, drafts);
    for (const stop of unsubscribers) stop();
    window.removeEventListener('pagehide', flush);
  };
}

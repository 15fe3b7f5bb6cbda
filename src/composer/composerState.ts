import { onUserSignOut } from '../engine/pageEvents';
import { createStore } from '../engine/store';
import { mediaMatches } from '../shell/device/probe';
import type { ComposerState, ComposerValues, PendingAttachment } from './types';

const nothingWritten: ComposerValues = {
  drafts: {},
  files: {},
  canvasContexts: {},
  pickedElements: {},
  worksUntilDone: false,
  isUploading: false,
  lastSent: null,
  attachmentError: null,
  queueError: null,
};

export const createComposerState = (): ComposerState => createStore(nothingWritten);

const states = new WeakMap<object, ComposerState>();

/** What is written and chosen in a workspace. It outlasts the chat, which other screens replace. */
export function composerStateOf(engine: object): ComposerState {
  const known = states.get(engine);
  if (known) return known;
  const state = createComposerState();
  states.set(engine, state);
  onUserSignOut(() => state.set(nothingWritten));
  return state;
}

export function setDraft(composer: ComposerState, threadId: string, text: string): void {
  composer.set(({ drafts }) => ({ drafts: { ...drafts, [threadId]: text } }));
}

/** Puts a text behind what is already written, as a paragraph of its own. */
export function appendToDraft(composer: ComposerState, threadId: string, text: string): void {
  const written = (composer.get().drafts[threadId] ?? '').trimEnd();
  setDraft(composer, threadId, written ? `${written}\n\n${text}` : text);
}

/** A text that comes back, in front of what was written since. */
export function draftWith(composer: ComposerState, threadId: string, text: string): string {
  const since = composer.get().drafts[threadId] ?? '';
  return since.trim() ? `${text}\n\n${since}` : text;
}

export function returnToDraft(composer: ComposerState, threadId: string, text: string): void {
  setDraft(composer, threadId, draftWith(composer, threadId, text));
}

export function changeFiles(
  composer: ComposerState,
  threadId: string,
  change: (files: PendingAttachment[]) => PendingAttachment[],
): void {
  composer.set(({ files }) => ({ files: { ...files, [threadId]: change(files[threadId] ?? []) } }));
}

const field = () => document.getElementById('tolva-composer') as HTMLTextAreaElement | null;

/** Waits for the next turn, so that a text set just now already stands in the field. */
export function focusComposer(): void {
  setTimeout(() => {
    const composer = field();
    composer?.focus();
    composer?.setSelectionRange(composer.value.length, composer.value.length);
  });
}

/** Lets somebody with a keyboard write at once; on a phone it would cover the chat. */
export function inviteToWrite(): void {
  if (!mediaMatches('(pointer: coarse)')) focusComposer();
}

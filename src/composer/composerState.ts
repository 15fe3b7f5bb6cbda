import { onUserSignOut } from '../engine/pageEvents';
import { createStore } from '../engine/store';
import { mediaMatches } from '../shell/device/probe';
import type { ComposerState, ComposerValues, PendingAttachment } from './types';

const emptyValues: ComposerValues = {
  drafts: {},
  files: {},
  canvasContexts: {},
  pickedElements: {},
  worksUntilDone: false,
  lastSent: null,
  attachmentError: null,
  queueError: null,
};

export const createComposerState = (): ComposerState => createStore(emptyValues);

const states = new WeakMap<object, ComposerState>();

/**
 * Returns the drafts and attachments of a workspace. They outlive the chat component, which other
 * screens replace.
 */
export function getComposerState(engine: object): ComposerState {
  const known = states.get(engine);
  if (known) return known;
  const state = createComposerState();
  states.set(engine, state);
  onUserSignOut(() => state.set(emptyValues));
  return state;
}

export function setDraft(composer: ComposerState, threadId: string, text: string): void {
  composer.set(({ drafts }) => ({ drafts: { ...drafts, [threadId]: text } }));
}

/** Appends a text to the draft as a new paragraph. */
export function appendToDraft(composer: ComposerState, threadId: string, text: string): void {
  const current = (composer.get().drafts[threadId] ?? '').trimEnd();
  setDraft(composer, threadId, current ? `${current}\n\n${text}` : text);
}

/** Returns the current draft with a text in front of it. */
export function prependToText(composer: ComposerState, threadId: string, text: string): string {
  const current = composer.get().drafts[threadId] ?? '';
  return current.trim() ? `${text}\n\n${current}` : text;
}

export function prependToDraft(composer: ComposerState, threadId: string, text: string): void {
  setDraft(composer, threadId, prependToText(composer, threadId, text));
}

export const isUploading = ({ files }: ComposerValues, threadId = ''): boolean =>
  files[threadId]?.some(({ status }) => status === 'uploading') ?? false;

export function updateFiles(
  composer: ComposerState,
  threadId: string,
  update: (files: PendingAttachment[]) => PendingAttachment[],
): void {
  composer.set(({ files }) => ({ files: { ...files, [threadId]: update(files[threadId] ?? []) } }));
}

export const removeFile = (composer: ComposerState, threadId: string, uploadId: string): void =>
  updateFiles(composer, threadId, (files) => files.filter((file) => file.uploadId !== uploadId));

const findTextarea = () => document.getElementById('tolva-composer') as HTMLTextAreaElement | null;

/** Focuses the field in the next task, after React has rendered a new text into it. */
export function focusComposer(): void {
  setTimeout(() => {
    const composer = findTextarea();
    composer?.focus();
    composer?.setSelectionRange(composer.value.length, composer.value.length);
  });
}

/**
 * Focuses the field on devices with a mouse. On phones the on-screen keyboard would cover the
 * chat.
 */
export function focusComposerOnDesktop(): void {
  if (!mediaMatches('(pointer: coarse)')) focusComposer();
}

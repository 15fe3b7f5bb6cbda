import { useLayoutEffect } from 'react';
import { readDraftFiles, saveDraftFiles } from '../../../engine/draftFiles';
import { newRoomClientId, RoomsApi } from '../../../engine/endpoints/rooms';
import { onUserSignOut } from '../../../engine/pageEvents';
import type { Attachment } from '../../../engine/records/types';
import { createStore } from '../../../engine/store';
import { showToast } from '../../../shell/kit/ToastHost';
import { useStore } from '../../../shell/kit/useStore';
import { findRoom } from '../roomsStore';
import { explainRefusedFile } from './explainRefusedFile';

/** A file for the next message of a room. */
interface ChosenFile {
  uploadId: string;
  name: string;
  /** Since the room has it. */
  uploaded?: Attachment;
}

/** They stand beside the draft of the room, and belong to the same person. */
const keyOf = (roomId: string): string => `tolva.r20a.draft.${roomId}.files`;

const none: ChosenFile[] = [];
const chosen = createStore<Record<string, ChosenFile[] | undefined>>({});

/** The files for the next message of a room, also those that an earlier page has uploaded. */
export const readFiles = (roomId: string): ChosenFile[] =>
  chosen.get()[roomId] ??
  readDraftFiles(keyOf(roomId)).map((kept) => ({ ...kept, name: kept.uploaded.name }));

export function useFiles(roomId: string): ChosenFile[] {
  useLayoutEffect(() => chosen.set({ [roomId]: readFiles(roomId) }), [roomId]);
  return useStore(chosen, (all) => all[roomId] ?? none);
}

function change(roomId: string, next: (files: ChosenFile[]) => ChosenFile[]): void {
  const files = next(readFiles(roomId));
  chosen.set({ [roomId]: files });
  saveDraftFiles(keyOf(roomId), files);
}

export const dropFiles = (roomId: string, ids: string[]): void =>
  change(roomId, (files) => files.filter(({ uploadId }) => !ids.includes(uploadId)));

async function upload(roomId: string, file: File): Promise<void> {
  const uploadId = newRoomClientId();
  change(roomId, (files) => [...files, { uploadId, name: file.name }]);
  /** Not once it was taken away again, or its person has signed out. */
  const isAwaited = () => chosen.get()[roomId]?.some((one) => one.uploadId === uploadId);
  try {
    const path = await RoomsApi.upload(roomId, file, uploadId);
    if (!isAwaited()) return;
    const uploaded: Attachment = { kind: 'file', name: file.name, path };
    change(roomId, (files) =>
      files.map((one) => (one.uploadId === uploadId ? { ...one, uploaded } : one)),
    );
  } catch (error) {
    if (!isAwaited()) return;
    dropFiles(roomId, [uploadId]);
    showToast(`${file.name}: ${explainRefusedFile(error, findRoom(roomId)?.people ?? [])}`);
  }
}

/** Hands files to the room, where they wait for the message that shows them. */
export const addFiles = (roomId: string, files: File[]): void => {
  for (const file of files) void upload(roomId, file);
};

onUserSignOut(() =>
  chosen.set((all) => Object.fromEntries(Object.keys(all).map((roomId) => [roomId, undefined]))),
);

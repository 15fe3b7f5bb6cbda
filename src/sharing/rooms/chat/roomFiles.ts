import { newRoomId, RoomsApi } from '../../../engine/endpoints/rooms';
import { engineErrorText } from '../../../engine/errorTexts';
import { whenPersonLeaves } from '../../../engine/pageEvents';
import { createStore } from '../../../engine/store';
import { showToast } from '../../../shell/kit/ToastHost';
import { useStore } from '../../../shell/kit/useStore';

/** A file for the next message of a room. */
interface ChosenFile {
  id: string;
  name: string;
  /** Null until the room has it. */
  path: string | null;
}

const none: ChosenFile[] = [];
const chosen = createStore<Record<string, ChosenFile[] | undefined>>({});

export const readFiles = (roomId: string): ChosenFile[] => chosen.get()[roomId] ?? none;
export const useFiles = (roomId: string): ChosenFile[] => useStore(chosen, () => readFiles(roomId));

const change = (roomId: string, next: (files: ChosenFile[]) => ChosenFile[]): void =>
  chosen.set({ [roomId]: next(readFiles(roomId)) });

export const dropFiles = (roomId: string, ids: string[]): void =>
  change(roomId, (files) => files.filter(({ id }) => !ids.includes(id)));

async function upload(roomId: string, file: File): Promise<void> {
  const id = newRoomId();
  change(roomId, (files) => [...files, { id, name: file.name, path: null }]);
  try {
    const path = await RoomsApi.upload(roomId, file, id);
    change(roomId, (files) => files.map((one) => (one.id === id ? { ...one, path } : one)));
  } catch (error) {
    // Taken away again, or its person has signed out: nobody waits for it.
    if (!readFiles(roomId).some((file) => file.id === id)) return;
    dropFiles(roomId, [id]);
    showToast(`${file.name}: ${engineErrorText(error)}`);
  }
}

/** Hands files to the room, where they wait for the message that shows them. */
export const addFiles = (roomId: string, files: File[]): void => {
  for (const file of files) void upload(roomId, file);
};

whenPersonLeaves(() =>
  chosen.set((all) => Object.fromEntries(Object.keys(all).map((roomId) => [roomId, undefined]))),
);

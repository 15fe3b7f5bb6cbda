/*
 * Keeps the chosen looks of all bots in one JSON record and gives components the look to draw.
 * Reading validates each entry separately, so one bad entry does not cost the others. Saving
 * copies the current map, replaces one entry, writes the whole record and then announces the
 * change. Bots without a chosen look get the default one.
 */
import { useMemo } from 'react';
import { emitPageEvent } from '../../../engine/pageEvents';
import { isRecord } from '../../../engine/records/coerce';
import type { Bot } from '../../../engine/records/types';
import { storedValue } from '../../../engine/storedValue';
import { useStore } from '../../../shell/kit/useStore';
import { mascotColors, mascotFaces } from './catalogue';
import { normalizeMascotCustom } from './customAvatar';
import { defaultMascotLook, type MascotLook } from './defaultLook';

function normalizeLook(value: unknown): MascotLook | undefined {
  // Destructuring null would throw, hence the empty object.
  const { face, color, custom } = (value ?? {}) as Record<string, unknown>;
  const knownFace = mascotFaces.find((id) => id === face);
  const knownColor = mascotColors.find(({ id }) => id === color);
  if (!knownFace || !knownColor) return;
  const picture = normalizeMascotCustom(custom);
  // Without a valid picture the `custom` key is left out entirely, not set to undefined.
  return { face: knownFace, color: knownColor.id, ...(picture && { custom: picture }) };
}

const storedLooks = storedValue<ReadonlyMap<string, MascotLook>>({
  key: 'tolva-r18-mascots-v1',
  initial: new Map(),
  read(text) {
    const stored: unknown = JSON.parse(text);
    if (!isRecord(stored)) return;
    return new Map(
      Object.entries(stored).flatMap(([botId, value]) => {
        const look = normalizeLook(value);
        return look ? [[botId, look]] : [];
      }),
    );
  },
  // `JSON.stringify` turns a Map into `{}`, so the entries go through a plain object.
  write: (known) => JSON.stringify(Object.fromEntries(known)),
  event: 'tolva:mascot-r18',
});

/** The validated looks that were chosen on this device, by bot id. */
export const readMascotLooks = storedLooks.get;

export const getMascotLook = (botId: string): MascotLook | null =>
  readMascotLooks().get(botId) ?? null;

/** Stores the look of a bot on this device. Returns false if that failed. */
export function saveMascotLook(botId: string, look: MascotLook): boolean {
  if (botId === '') return false;
  if (!storedLooks.save(new Map(storedLooks.read()).set(botId, look))) return false;
  emitPageEvent('tolva:mascot-r18', { botId });
  return true;
}

export function useBotLook({ id, name, color }: Pick<Bot, 'id' | 'name' | 'color'>): MascotLook {
  const chosen = useStore(storedLooks, () => getMascotLook(id));
  // `defaultMascotLook` builds a new object at each call. The memo keeps the same one between
  // renders until an input changes.
  return useMemo(() => chosen ?? defaultMascotLook(id || name, color), [chosen, id, name, color]);
}

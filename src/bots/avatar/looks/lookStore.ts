import { useMemo, useSyncExternalStore } from 'react';
import { deviceStorage } from '../../../engine/deviceStorage';
import type { Bot } from '../../../engine/records/types';
import { mascotColors, mascotFaces } from './catalogue';
import { normalizeMascotCustom } from './custom';
import { defaultMascotLook, type MascotLook } from './defaultLook';
import { announceLooks, subscribeToLooks } from './lookEvents';

const storageKey = 'tolva-r18-mascots-v1';

function normalizeLook(value: unknown): MascotLook | undefined {
  const { face, color, custom } = (value ?? {}) as Record<string, unknown>;
  const knownFace = mascotFaces.find((id) => id === face);
  const knownColor = mascotColors.find(({ id }) => id === color);
  if (!knownFace || !knownColor) return;
  const picture = normalizeMascotCustom(custom);
  return { face: knownFace, color: knownColor.id, ...(picture && { custom: picture }) };
}

function parseLooks(text: string | null): ReadonlyMap<string, MascotLook> {
  try {
    const stored: unknown = JSON.parse(text ?? '{}');
    if (typeof stored !== 'object' || stored === null || Array.isArray(stored)) return new Map();
    return new Map(
      Object.entries(stored).flatMap(([botId, value]) => {
        const look = normalizeLook(value);
        return look ? [[botId, look]] : [];
      }),
    );
  } catch {
    return new Map();
  }
}

// Photos make the text long, and each face on the page asks for it.
let lastText: string | null = null;
let lastLooks = parseLooks(null);

/** The looks that were chosen on this device, each checked. */
export function readMascotLooks(): ReadonlyMap<string, MascotLook> {
  const text = deviceStorage.read(storageKey);
  if (text !== lastText) {
    lastText = text;
    lastLooks = parseLooks(text);
  }
  return lastLooks;
}

export const getMascotLook = (botId: string): MascotLook | null =>
  readMascotLooks().get(botId) ?? null;

/** Returns whether the device took the look. */
export function saveMascotLook(botId: string, look: MascotLook): boolean {
  if (botId === '') return false;
  const looks = new Map(readMascotLooks()).set(botId, look);
  if (!deviceStorage.write(storageKey, JSON.stringify(Object.fromEntries(looks)))) return false;
  announceLooks({ botId });
  return true;
}

/** The look that was chosen for a bot, else its own. */
export function useBotLook({ id, name, color }: Pick<Bot, 'id' | 'name' | 'color'>): MascotLook {
  const chosen = useSyncExternalStore(subscribeToLooks, () => getMascotLook(id));
  return useMemo(() => chosen ?? defaultMascotLook(id || name, color), [chosen, id, name, color]);
}

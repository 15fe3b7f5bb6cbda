/*
 * Reads one draft live; `get` must return a stable value between changes.
 */
import { useSyncExternalStore } from 'react';
import type { Drafts } from '../../engine/drafts';

export const useDraft = <Value>({ get, subscribe }: Drafts<Value>, id: string): Value =>
  useSyncExternalStore(subscribe, () => get(id));

/*
 * Creates the store behind the outbox with an empty, not yet ready state; only the browser's
 * connectivity comes from the caller.
 */
import { createStore } from '../../engine/store';
import type { OutboxValues } from './types';

export const createOutboxState = (browserOnline: boolean) =>
  createStore<OutboxValues>({
    items: [],
    ready: false,
    storeError: false,
    offline: false,
    localReconnecting: false,
    browserOnline,
    queuedCount: 0,
    pendingCount: 0,
    flushing: false,
  });

/** The purpose of the next new bot: a task, or the id of a preset. */
export type PendingCreateIntent = { task: string } | { templateId: string };

let pending: PendingCreateIntent | null = null;

export function setPendingCreateIntent(intent: PendingCreateIntent | null): void {
  pending = intent;
}

/** Returns the intent and clears it. */
export function takePendingCreateIntent(): PendingCreateIntent | null {
  const intent = pending;
  pending = null;
  return intent;
}

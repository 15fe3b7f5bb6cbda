/** What the next new bot is wanted for: a task, or a preset by its id. */
export type PendingCreateIntent = { task: string } | { templateId: string };

let pending: PendingCreateIntent | null = null;

export function setPendingCreateIntent(intent: PendingCreateIntent | null): void {
  pending = intent;
}

/** Gives it once. */
export function takePendingCreateIntent(): PendingCreateIntent | null {
  const intent = pending;
  pending = null;
  return intent;
}

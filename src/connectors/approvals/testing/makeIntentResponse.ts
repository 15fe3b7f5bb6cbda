export const intentId = `cmi_${'0123456789abcdef'.repeat(2)}`;

/** Returns the engine's response for an action that one click can confirm. */
export const makeIntentResponse = (fields: object = {}) => ({
  intent: {
    intentId,
    serviceId: 'todoist',
    endpointId: 'create_task',
    method: 'POST',
    normalizedUrl: 'https://api.todoist.example/tasks',
    previewParams: { content: 'Water the plants' },
    idempotencyKey: 'key-1',
    riskTier: 'standard',
    status: 'pending_approval',
    remainingMs: 600_000,
    ...fields,
  },
});

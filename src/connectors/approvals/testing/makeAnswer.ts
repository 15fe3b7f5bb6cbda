export const intentId = `cmi_${'0123456789abcdef'.repeat(2)}`;

/** What the engine answers about an action that can be confirmed with one press. */
export const makeAnswer = (fields: object = {}) => ({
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

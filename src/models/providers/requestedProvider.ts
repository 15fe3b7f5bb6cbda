let requestedId: string | undefined;

/** Makes the settings page for models open the dialog of this provider. */
export function requestProviderDialog(instanceId: string | undefined): void {
  requestedId = instanceId;
}

/** Returns the requested provider and resets the request. */
export function consumeRequestedProvider(): string | null {
  const instanceId = requestedId;
  requestedId = undefined;
  return instanceId ?? null;
}

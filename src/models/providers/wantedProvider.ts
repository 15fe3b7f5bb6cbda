let wanted: string | undefined;

/** Whoever leads to the settings of models can say whose dialog shall be open there. */
export function wantProvider(instanceId: string | undefined): void {
  wanted = instanceId;
}

/** The provider that was asked for, once. */
export function takeWantedProvider(): string | null {
  const instanceId = wanted;
  wanted = undefined;
  return instanceId ?? null;
}

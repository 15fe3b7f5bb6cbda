/** Webhooks and events of connected apps that wake a bot. */
export function HookSections(_: { botId: string }) {
  return null;
}

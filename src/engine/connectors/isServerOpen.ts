import type { McpServer } from '../records/workspaceTypes';

/** Whether bots can use a server: it is on, and waits neither for a sign-in nor for a key. */
export const isServerOpen = ({
  enabled,
  authState,
}: Pick<McpServer, 'enabled' | 'authState'>): boolean =>
  enabled && authState !== 'required' && authState !== 'key';

import type { McpServer } from '../records/workspaceTypes';

/** Whether bots can use a server: it is on and answers, and waits neither for a sign-in nor a key. */
export const isServerOpen = ({
  enabled,
  authState,
  healthStatus,
}: Pick<McpServer, 'enabled' | 'authState' | 'healthStatus'>): boolean =>
  enabled && authState !== 'required' && authState !== 'key' && healthStatus !== 'failed';

import { isLoopbackHost } from './client/loopback';

/** Whether every device finds itself under a name: those below `localhost` lead there, too. */
export const leadsToItself = (hostname: string): boolean =>
  isLoopbackHost(hostname) || hostname.endsWith('.localhost');

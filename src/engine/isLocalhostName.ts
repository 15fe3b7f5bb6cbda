import { isLoopbackHost } from './client/loopback';

/** True for names that lead every device to itself, including those that end in ".localhost". */
export const isLocalhostName = (hostname: string): boolean =>
  isLoopbackHost(hostname) || hostname.endsWith('.localhost');

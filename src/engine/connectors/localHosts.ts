const localNames = /(?:^|\.)localhost$|\.(?:local|localdomain|internal|lan|home\.arpa)$/;
const dottedNumbers = /^\d{1,3}(?:\.\d{1,3}){3}$/;
const wholeNumber = /^(?:\d+|0x[0-9a-f]+)$/;

export const normalizeHostName = (host: string) => host.trim().toLowerCase().replace(/\.$/, '');

/**
 * Returns true for local and private host names, and for every numeric IP address. Public
 * services that people sign in to have a host name.
 */
export function isLocalOrPrivateHost(hostName: string): boolean {
  const host = normalizeHostName(hostName);
  return (
    host === '' ||
    /:|^\[|\]$/.test(host) ||
    [localNames, dottedNumbers, wholeNumber].some((form) => form.test(host))
  );
}

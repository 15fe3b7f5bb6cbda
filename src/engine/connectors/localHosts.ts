const localNames = /(?:^|\.)localhost$|\.(?:local|localdomain|internal|lan|home\.arpa)$/;
const dottedNumbers = /^\d{1,3}(?:\.\d{1,3}){3}$/;
const wholeNumber = /^(?:\d+|0x[0-9a-f]+)$/;

export const plainHost = (host: string) => host.trim().toLowerCase().replace(/\.$/, '');

/** Also every address written as numbers: a service that people sign in to has a name. */
export function isLocalOrPrivateHost(hostName: string): boolean {
  const host = plainHost(hostName);
  return (
    host === '' ||
    /:|^\[|\]$/.test(host) ||
    [localNames, dottedNumbers, wholeNumber].some((form) => form.test(host))
  );
}

/** Replaces a secret value in everything that the engine shows. */
export const SECRET_MASK = '•••';

const secretNamePattern = /key|token|secret|pass|auth|sig/i;

export const isSecretName = (name: string): boolean => secretNamePattern.test(name);

/** Returns the URL without credentials, and with the values of secret parameters masked. */
export function maskUrlSecrets(address: string): string {
  if (!URL.canParse(address)) return address.replace(/\/\/[^@/]+@/, '//');
  const url = new URL(address);
  url.username = '';
  url.password = '';
  for (const name of new Set(url.searchParams.keys())) {
    if (isSecretName(name)) url.searchParams.set(name, SECRET_MASK);
  }
  return url.href.replaceAll(encodeURIComponent(SECRET_MASK), SECRET_MASK);
}

export const hasHiddenSecret = (address: string): boolean =>
  address.includes(SECRET_MASK) || address.includes(encodeURIComponent(SECRET_MASK));

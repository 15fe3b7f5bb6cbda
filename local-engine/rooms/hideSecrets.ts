import { redactSecrets } from '../../src/engine/redactSecrets';

const assigned =
  /(?:api[_-]?key|secret|password|passwd|token)["']?\s*[:=]\s*["'`]?([^\s"'`,;]{6,})/gi;

/** Hides keys and personal data in texts that belong together: a value that one of them gives away as a
 * secret is hidden in all. One without a digit may be any word, and is hidden only where it stands so. */
export function hideSecrets(texts: string[]): string[] {
  const values = texts.flatMap((text) =>
    [...text.matchAll(assigned)].flatMap(([, value = '']) => (/\d/.test(value) ? value : [])),
  );
  // The longest first: a shorter one may be a part of it.
  const known = [...new Set(values)].toSorted((one, other) => other.length - one.length);
  return texts.map((text) => {
    const left = known.reduce((rest, value) => rest.replaceAll(value, '[key hidden]'), text);
    return redactSecrets(left).text;
  });
}

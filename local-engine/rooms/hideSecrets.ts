import { redactSecrets } from '../../src/engine/redactSecrets';

const secretAssignment =
  /(?:api[_-]?key|secret|password|passwd|token)["']?\s*[:=]\s*["'`]?([^\s"'`,;]{6,})/gi;

/**
 * Hides keys and personal data in texts that belong together. A value that one text assigns to a
 * secret is hidden in all of them, if it contains a digit. Without a digit it may be an ordinary
 * word.
 */
export function hideSecrets(texts: string[]): string[] {
  const values = texts.flatMap((text) =>
    [...text.matchAll(secretAssignment)].flatMap(([, value = '']) =>
      /\d/.test(value) ? value : [],
    ),
  );
  // Longest first, because a shorter value may be part of a longer one.
  const secrets = [...new Set(values)].toSorted((one, other) => other.length - one.length);
  return texts.map((text) => {
    const withoutSecrets = secrets.reduce(
      (rest, value) => rest.replaceAll(value, '[key hidden]'),
      text,
    );
    return redactSecrets(withoutSecrets).text;
  });
}

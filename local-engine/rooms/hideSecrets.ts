import { redactSecrets } from '../../src/engine/redactSecrets';
import { calculateInSteps } from '../base/database/runInSteps';

const secretAssignment =
  /(?:api[_-]?key|secret|password|passwd|token)["']?\s*[:=]\s*["'`]?([^\s"'`,;]{6,})/gi;

/**
 * Hides keys and personal data in texts that belong together. A value that one text assigns to a
 * secret is hidden in all of them, if it contains a digit. Without a digit it may be an ordinary
 * word.
 */
export async function hideSecrets(texts: string[]): Promise<string[]> {
  const values = new Set<string>();
  const hidden: string[] = [];
  const hideAll = function* () {
    for (const text of texts) {
      for (const [, value = ''] of text.matchAll(secretAssignment)) {
        if (/\d/.test(value)) values.add(value);
      }
      yield;
    }
    // Longest first, because a shorter value may be part of a longer one.
    const secrets = [...values].toSorted((one, other) => other.length - one.length);
    for (const text of texts) {
      let rest = text;
      for (const secret of secrets) {
        rest = rest.replaceAll(secret, '[key hidden]');
        yield;
      }
      hidden.push(redactSecrets(rest).text);
      yield;
    }
  };
  await calculateInSteps(hideAll());
  return hidden;
}

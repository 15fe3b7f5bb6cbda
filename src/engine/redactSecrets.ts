import { API_KEY_SHAPES } from './migration/secretPatterns';

const secretNames = 'api[_-]?key|secret|password|passwd|token';

/** The order matters: each pattern is applied to the result of the previous ones. */
const patterns: [RegExp, string | ((found: string) => string)][] = [
  [
    new RegExp(
      [
        'sk-[\\w-]{12,}',
        'xox[abprs]-[A-Za-z0-9-]{10,}',
        'gh[oprsu]_[A-Za-z0-9]{20,}',
        'AKIA[A-Z0-9]{16}',
        'eyJ[\\w-]{7,}\\.[\\w-]{10,}\\.[\\w-]{6,}',
        'tv[a-z]_[\\w-]{2,64}\\.[\\w-]{12,128}',
      ]
        .map((shape) => `\\b${shape}(?![\\w-])`)
        .join('|'),
      'g',
    ),
    '[key hidden]',
  ],
  [new RegExp(`(?<!\\w)(?:${API_KEY_SHAPES})(?![\\w-])`, 'g'), '[key hidden]'],
  [/\bBearer\s+[A-Za-z0-9._-]{12,}/gi, 'Bearer [key hidden]'],
  [
    // Matches the name of a secret with its value. The name may be part of a longer one, and both
    // may be quoted. If the text was cut off, the closing quote is missing.
    new RegExp(
      `\\b((?:[\\w-]{0,40}[_-])?(?:${secretNames})["']?)\\s*([:=])\\s*(?:"[^"\\n]+"?|'[^'\\n]+'?|\`[^\`\\n]+\`?|[^\\s,;"'\`]+)`,
      'gi',
    ),
    '$1$2[key hidden]',
  ],
  // Without the length limits, a long text without spaces would take minutes.
  [/[\w.%+-]{1,64}@[A-Za-z0-9.-]{1,250}\.[A-Za-z]{2,}/g, '[email hidden]'],
  [/\b(?:\d[ -]?){13,19}\b/g, '[card hidden]'],
  [
    /(?<!\w)\+?\d[\d\s().-]{7,}\d(?!\w)/g,
    // Shorter numbers are dates, prices and similar values.
    (found) => (found.replace(/\D/g, '').length >= 9 ? '[phone hidden]' : found),
  ],
];

/** Replaces keys and personal data in a text, and counts the replacements. */
export function redactSecrets(text: string): { text: string; masked: number } {
  let masked = 0;
  let redacted = text;
  for (const [pattern, replacement] of patterns) {
    redacted = redacted.replace(pattern, (found, ...groups) => {
      const hidden =
        typeof replacement === 'function'
          ? replacement(found)
          : replacement.replace(/\$(\d)/g, (_, index) => String(groups[Number(index) - 1] ?? ''));
      if (hidden !== found) masked += 1;
      return hidden;
    });
  }
  return { text: redacted, masked };
}

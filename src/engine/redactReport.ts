/** The private data that is removed from problem reports, with its replacements. */
const patterns: [RegExp, string][] = [
  [/(?<![\w.+-])[\w.+-]+@[\w-]+(?:\.[\w-]+)+/g, '[email]'],
  [/\b(bearer|basic)\s+[\w.~+/=-]{6,}/gi, '$1 [secret]'],
  [
    /((?:password|passwd|secret|token|api[-_ ]?key|пароль|токен|ключ)["']?\s*[:=]\s*)["']?[^\s"',;]+/gi,
    '$1[secret]',
  ],
  [/\b(?:sk|pk|rk|ak|gh[opsu]|xox[abp]|glpat|hf|key)[-_][\w-]{8,}/g, '[secret]'],
  [/(?<![\w-])(?=[\w-]*\d)[\w-]{32,}/g, '[secret]'],
  [/(?<![\w.:-])(?:\+\d|[08])[\d ()-]{8,}\d(?![\w:])/g, '[phone]'],
  // The user name in the path of a home folder.
  [/([/\\](?:home|Users)[/\\])[^/\\\s:]+/g, '$1…'],
];

/** Removes passwords, keys, email addresses and phone numbers from a text. Safe to repeat. */
export const redactReport = (text: string): string =>
  patterns.reduce(
    (scrubbed, [pattern, replacement]) => scrubbed.replace(pattern, replacement),
    text,
  );

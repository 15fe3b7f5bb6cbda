/** What must not leave with a report, and what stands in its place. */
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
  // The name of somebody's home folder.
  [/([/\\](?:home|Users)[/\\])[^/\\\s:]+/g, '$1…'],
];

/** Takes passwords, keys, addresses and phone numbers out of a text. A second time changes nothing. */
export const scrubText = (text: string): string =>
  patterns.reduce((left, [pattern, instead]) => left.replace(pattern, instead), text);

/**
 * Turns finished Russian status messages into English by pairing a pattern with a function that
 * rebuilds the sentence. The functions take the captured groups in order, so adding or removing a
 * capturing group shifts their parameters; the Russian plural endings are non-capturing for this
 * reason. Counts arrive as text, and only "1" gives "tool": 21 gives "tools", although Russian
 * uses the singular there. An optional group can be undefined, as with the detail of a failed read
 * check, and its dash is then left out. The patterns are anchored at both ends, so rewording a
 * Russian message requires the same change here.
 */
const pluralizeTools = (count = '') => (count === '1' ? 'tool' : 'tools');

/**
 * English versions of messages that contain names or numbers. Each pattern matches a whole
 * Russian message.
 */
export const CONNECTOR_FORM_PATTERNS_EN: readonly [
  russian: RegExp,
  english: (...parts: (string | undefined)[]) => string,
][] = [
  [
    /^Готово — подключено и включено \((\d+) инструмент(?:а|ов)?\)\.$/,
    (count) => `Done — connected and turned on (${count} ${pluralizeTools(count)}).`,
  ],
  [
    /^Готово — «(.+)» подключён и включён \((\d+) инструмент(?:а|ов)?\)\.$/,
    (name, count) => `Done — “${name}” is connected and on (${count} ${pluralizeTools(count)}).`,
  ],
  [
    /^Подключено и включено: «(.+)» \((\d+) инструмент(?:а|ов)?\)\.$/,
    (name, count) => `Connected and turned on: “${name}” (${count} ${pluralizeTools(count)}).`,
  ],
  [
    /^Подключение сохранено \(выключено\): проверка чтения не прошла(?: — (.+))?\. Исправьте и нажмите «Проверить чтение»\.$/,
    (detail) =>
      `Connection saved (off): the read check failed${detail ? ` — ${detail}` : ''}. Fix it and press “Test read”.`,
  ],
  [
    /^(Подключение добавлено|Настройки обновлены) \(пока выключено\)\. Завершите вход — после возврата Tolva сам проверит чтение и включит сервис\.$/,
    (what) =>
      `${what === 'Подключение добавлено' ? 'Connection added' : 'Settings updated'} (off for now). Finish signing in — when you come back, Tolva checks the read access and turns the service on.`,
  ],
  [
    /^Чтение проверено: доступно (\d+) инструмент(?:а|ов)?\. Теперь сервис можно включить\.$/,
    (count) =>
      `Read check passed: ${count} ${pluralizeTools(count)} available. You can now turn this service on.`,
  ],
  [
    /^Чтение проверено: доступно (\d+) инструмент(?:а|ов)?\. Сервис уже включён\.$/,
    (count) =>
      `Read check passed: ${count} ${pluralizeTools(count)} available. The service is already on.`,
  ],
  [/^Сервис «(.+)» включён\.$/, (name) => `Service “${name}” is on.`],
  [
    /^Сервис «(.+)» выключен \(настройки сохранены\)\.$/,
    (name) => `Service “${name}” is off (settings kept).`,
  ],
  [/^Не задан URL для коннектора (.+)\.$/, (name) => `No URL is set for connector ${name}.`],
  [
    /^Набор прав (.+) не прошёл проверку «только чтение»\.$/,
    (set) => `The ${set} scope set failed the read-only check.`,
  ],
  [
    /^Команда (.+) должна запускаться только через обёртку Tolva\.$/,
    (command) => `${command} must run only through the Tolva wrapper.`,
  ],
  [
    /^Команда (.+) содержит запрещённый флаг \(--deep \/ --allow-run \/ --inbox\)\.$/,
    (command) => `${command} has a forbidden flag (--deep / --allow-run / --inbox).`,
  ],
  [
    /^Домен должен быть поддоменом (\S+) \(например, (\S+)\)\.$/,
    (domain, example) => `The domain must be a subdomain of ${domain} (e.g. ${example}).`,
  ],
  [
    /^«(.+)» авторизован \((\d+) инструмент(?:а|ов)?\)\. Нажмите «Включить .+»\.$/,
    (name, count) =>
      `“${name}” is authorized (${count} ${pluralizeTools(count)}). Press “Turn on ${name}”.`,
  ],
  [
    /^«(.+)» авторизован \((\d+) инструмент(?:а|ов)?\)\. Включите его одной кнопкой на карточке\.$/,
    (name, count) =>
      `“${name}” is authorized (${count} ${pluralizeTools(count)}). Turn it on with one button on the card.`,
  ],
];

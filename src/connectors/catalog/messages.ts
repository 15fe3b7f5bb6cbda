// biome-ignore-all lint/suspicious/noTemplateCurlyInString: two of the texts mention such placeholders

/** Messages of the connector setup in Russian and English. */
const texts = {
  mintDesktopFailed: [
    'Tolva не удалось подготовить шаблон Connector Mint. Настройки не сохранены, ничего не включено. Нажмите «Подключить» ещё раз.',
    'Tolva could not prepare the Connector Mint template. Settings were not saved, nothing was turned on. Press “Connect” again.',
  ],
  localToolOnly: [
    'Этот инструмент работает только на вашем компьютере с установленной программой. Настройки не сохранены, ничего не включено.',
    'This tool works only on your computer with the program installed. Settings were not saved, nothing was turned on.',
  ],
  mintStagingOnly: [
    'Connector Mint пока записывает этот шаблон только на локальном стенде. В облаке и в обычной сборке Tolva Desktop он появится отдельным выпуском. Настройки не сохранены, ничего не включено. Остальные карточки работают как обычно.',
    'Connector Mint writes this template only on the local staging stand for now. In the cloud and in the regular Tolva Desktop build it arrives in a separate release. Settings were not saved, nothing was turned on. Other cards work as usual.',
  ],
  desktopFound: [
    'Готово: обёртка Tolva найдена на этом Mac. Выберите папку проекта и нажмите «Подключить».',
    'Ready: the Tolva wrapper was found on this Mac. Choose the project folder and press “Connect”.',
  ],
  desktopMissing: [
    'Обёртка Tolva на этом компьютере не найдена. Укажите путь к ней в расширенных настройках.',
    'The Tolva wrapper was not found on this computer. Enter its path in the advanced settings.',
  ],

  addSecretFirst: [
    'Сначала добавьте секрет в Vault или вставьте Client Secret.',
    'Add the secret to the Vault first, or paste the Client Secret.',
  ],
  vaultRefNeeded: [
    'Нужна ссылка на запись Vault: vault:<uuid> или vault:linked-<32 hex>. Не вставляйте сюда сам ключ — сначала добавьте его в Vault.',
    'A Vault record reference is required: vault:<uuid> or vault:linked-<32 hex>. Do not paste a raw key here — add it to the Vault first.',
  ],
  addKeyFirst: [
    'Сначала добавьте ключ в Vault, затем выберите его здесь.',
    'Add the key to the Vault first, then pick it here.',
  ],
  vaultUnavailable: [
    'Ключи Vault здесь недоступны: подключение по ключу работает только в Tolva Desktop или на локальном стенде.',
    'Vault keys are not available here: connecting with a key works only in Tolva Desktop or on a local stand.',
  ],
  pickKey: [
    'Выберите ключ из Vault (формат vault:<uuid>). Сами ключи в форму не вставляют.',
    'Pick a key from the Vault (format vault:<uuid>). Raw keys are never pasted into the form.',
  ],

  secretRefUnavailable: [
    'Ссылка на Vault недоступна в командном или облачном пространстве — вставьте сам Client Secret (он уходит в движок скрытым и не хранится в браузере).',
    'A Vault reference is not available in a team / cloud workspace — paste the Client Secret itself (it goes to the engine hidden and is not stored in the browser).',
  ],
  pickSecretOrPaste: [
    'Для ссылки на Vault выберите запись из списка (формат vault:<uuid>) или вставьте сам Client Secret.',
    'For a Vault reference pick a record from the list (format vault:<uuid>) or paste the Client Secret itself.',
  ],
  enterSecret: [
    'Введите Client Secret — он уходит в движок скрытым и не хранится в браузере.',
    'Enter the Client Secret — it goes to the engine hidden and is not stored in the browser.',
  ],
  enterSecretRef: [
    'Введите Client Secret — лучше ссылкой на Vault: vault:<id>.',
    'Enter the Client Secret — preferably as a Vault reference: vault:<id>.',
  ],
  clientIdChanged: [
    'Client ID изменился — введите Client Secret нового приложения ещё раз.',
    'The Client ID changed — enter the Client Secret for the new app again.',
  ],
  secretOneLine: [
    'Client Secret — одна строка без пробелов. Лучше указать ссылку vault:<id>.',
    'The Client Secret is one line without spaces. A vault:<id> reference is recommended.',
  ],
  enterClientId: [
    'Введите Client ID вашего OAuth-приложения.',
    'Enter the Client ID of your OAuth app.',
  ],
  clientIdOneLine: [
    'Client ID — одна строка без пробелов и переносов.',
    'The Client ID is one line without spaces or line breaks.',
  ],
  clientIdNoSecret: [
    'Client ID — не секрет: вставьте само значение Client ID (ссылку vault: движок здесь не поддерживает).',
    'The Client ID is not a secret: paste the Client ID value itself (the engine does not support a vault: reference here).',
  ],
  clientIdCharacters: [
    'Client ID содержит недопустимые символы.',
    'The Client ID contains invalid characters.',
  ],

  wrapperPath: [
    'Путь к обёртке: абсолютный путь к tolva-craft-anything-mcp-wrapper.mjs (например, /opt/tolva/connectors/tolva-craft-anything-mcp-wrapper.mjs). Без ~, ${…} и "..".',
    'Wrapper path: the absolute path to tolva-craft-anything-mcp-wrapper.mjs (for example, /opt/tolva/connectors/tolva-craft-anything-mcp-wrapper.mjs). No ~, ${…} or "..".',
  ],
  projectFolder: [
    'Папка проекта — абсолютный путь внутри ~/.tolva/craft-projects/ (например, /Users/<you>/.tolva/craft-projects/default.cany). Без ~, ${…} и «..».',
    'The project folder must be an absolute path inside ~/.tolva/craft-projects/ (e.g. /Users/<you>/.tolva/craft-projects/default.cany). No ~, ${…} or “..”.',
  ],

  enterDomain: [
    'Укажите публичный HTTPS-домен (например, your-company.app.n8n.cloud).',
    'Enter a public HTTPS domain (e.g. your-company.app.n8n.cloud).',
  ],
  noHttp: [
    'Разрешён только HTTPS; http:// заблокирован политикой Guardian.',
    'Only HTTPS is allowed; http:// is blocked by the Guardian policy.',
  ],
  noSpacesOrLogin: [
    'В домене не должно быть пробелов и учётных данных (@).',
    'The domain must not contain spaces or credentials (@).',
  ],
  domainFormat: [
    'Неверный формат домена. Укажите только публичный HTTPS-хост.',
    'Invalid domain format. Enter a public HTTPS host only.',
  ],
  onlyHttps: ['Разрешён только протокол https://.', 'Only the https:// protocol is allowed.'],
  noLogin: ['Учётные данные в URL запрещены.', 'Credentials in the URL are not allowed.'],
  noPort: ['Укажите домен без порта.', 'Enter a plain domain without a custom port.'],
  noPath: [
    'Укажите только домен, без пути и параметров — путь API добавится сам.',
    'Enter only the domain, without a path or query — the API path is added automatically.',
  ],
  privateHost: [
    'Отклонено Guardian: localhost, локальные домены (.local/.internal) и IP-адреса (127.0.0.1, 10.x, 192.168.x и другие) запрещены.',
    'Rejected by Guardian: localhost, local domains (.local/.internal) and IP addresses (127.0.0.1, 10.x, 192.168.x, etc.) are not allowed.',
  ],
  fullDomain: [
    'Укажите действительный публичный домен с зоной (FQDN).',
    'Enter a valid public domain with a zone (FQDN).',
  ],

  updatedStillOn: [
    'Настройки обновлены. Подключение осталось включённым.',
    'Settings updated. The connection stayed on.',
  ],
  updatedOnSignInAgain: [
    'Настройки обновлены. Подключение осталось включённым — завершите вход ещё раз и нажмите «Проверить чтение».',
    'Settings updated. The connection stayed on — finish signing in again and press “Test read”.',
  ],
  updatedOnTestRead: [
    'Настройки обновлены. Подключение осталось включённым — нажмите «Проверить чтение».',
    'Settings updated. The connection stayed on — press “Test read”.',
  ],
  addedFinishSignIn: [
    'Подключение добавлено (пока выключено). Завершите вход и нажмите «Проверить чтение».',
    'Connection added (off for now). Finish signing in and press “Test read”.',
  ],
  updatedFinishSignIn: [
    'Настройки обновлены (пока выключено). Завершите вход и нажмите «Проверить чтение».',
    'Settings updated (off for now). Finish signing in and press “Test read”.',
  ],
  addedTestRead: [
    'Подключение добавлено (пока выключено). Нажмите «Проверить чтение».',
    'Connection added (off for now). Press “Test read”.',
  ],
  updatedTestRead: [
    'Настройки обновлены (пока выключено). Нажмите «Проверить чтение».',
    'Settings updated (off for now). Press “Test read”.',
  ],
  savedTestBeforeOn: [
    'Настройки сохранены (пока выключено). Перед включением нажмите «Проверить чтение».',
    'Settings saved (off for now). Press “Test read” before turning it on.',
  ],
  updatedTestBeforeOn: [
    'Настройки обновлены (пока выключено). Перед включением нажмите «Проверить чтение».',
    'Settings updated (off for now). Press “Test read” before turning it on.',
  ],
  savedChecking: [
    'Настройки сохранены — проверяем доступ на чтение…',
    'Settings saved — checking read access…',
  ],
  updatedChecking: [
    'Настройки обновлены — проверяем доступ на чтение…',
    'Settings updated — checking read access…',
  ],

  noToolsForApp: [
    'Сервер подключился, но вернул 0 инструментов — проверьте права OAuth-приложения (scopes).',
    'The server connected but returned 0 tools — check the OAuth app permissions (scopes).',
  ],
  readableCanTurnOn: [
    'Чтение проверено. Теперь сервис можно включить.',
    'Read check passed. You can now turn this service on.',
  ],
  readableAlreadyOn: [
    'Чтение проверено. Сервис уже включён.',
    'Read check passed. The service is already on.',
  ],
  readFailed: ['Проверка чтения не прошла.', 'The read check failed.'],
  testBeforeOn: [
    'Включить можно после успешной проверки: нажмите «Проверить чтение».',
    'Turning on unlocks after a successful “Test read”.',
  ],
  noTools: [
    'Подключение сохранено, но сервис вернул 0 инструментов — оставили его выключенным. Проверьте ключ или права приложения и нажмите «Проверить чтение».',
    'Connection saved, but the service returned 0 tools — left it off. Check the key or app permissions and press “Test read”.',
  ],

  signInNotFinished: [
    'Вход ещё не завершён. Завершите его во вкладке провайдера — Tolva сам проверит и включит сервис.',
    'Sign-in is not finished yet. Finish it in the provider tab — Tolva will check and turn the service on for you.',
  ],
  signedInAlreadyOn: [
    'Вход выполнен. Подключение уже включено.',
    'Signed in. The connection is already on.',
  ],
  signedInChecking: [
    'Вход выполнен — проверяем доступ на чтение…',
    'Signed in — checking read access…',
  ],
  signInContinue: [
    'Вход ещё не завершён. Нажмите «Подключить OAuth» на карточке, чтобы продолжить.',
    'Sign-in is not finished yet. Press “Connect OAuth” on the card to go on.',
  ],
  signInConfirmedChecking: [
    'Вход подтверждён — проверяем чтение…',
    'Sign-in confirmed — checking read access…',
  ],
} as const satisfies Record<string, readonly [russian: string, english: string]>;

/**
 * The names come from the table itself, so a new message needs no second list. The cast below uses
 * them because `Object.fromEntries` returns a type that no longer knows the single keys; with it,
 * a misspelt message name is a compile error. `as const` also keeps each text as a literal type,
 * so `connectorMessages.readFailed` has exactly the type 'Проверка чтения не прошла.'. The
 * `satisfies` clause guarantees two strings for each name but cannot tell the languages apart, so
 * Russian must stay first in every pair.
 */
type MessageName = keyof typeof texts;

/**
 * The Russian messages, which cards store. `translateConnectorText` returns their English
 * versions.
 */
export const connectorMessages = Object.fromEntries(
  Object.entries(texts).map(([name, [russian]]) => [name, russian]),
) as { readonly [Name in MessageName]: (typeof texts)[Name][0] };

/**
 * Each pair in `texts` already has the form of a map entry, so the Russian text becomes the key
 * and the English one its value; 'Проверка чтения не прошла.' leads to 'The read check failed.'.
 * The message names play no part in the lookup. A key matches only as a whole, so a Russian text
 * stored before its wording was edited no longer finds a translation here. Two messages with the
 * same Russian text would share one entry, with the English text of the later one, so equal
 * Russian texts need equal translations.
 */
export const CONNECTOR_FORM_TEXT_EN: ReadonlyMap<string, string> = new Map(Object.values(texts));

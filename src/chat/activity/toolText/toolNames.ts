/**
 * Holds the tables that give tools their labels and decide which tool names may be shown. A label
 * is a pair whose order matters, because readers pick English or Russian by position. TOOL_LABELS
 * serves two purposes: humanizeStepTitle takes its texts from there, and sanitizeToolName accepts
 * its keys as harmless names, so a new label also permits the name to be shown. The keys and
 * listed words must be in lower case, because names are converted to lower case before the lookup.
 */
export type BilingualLabel = readonly [english: string, russian: string];

/**
 * Trimming matters because the lists below begin and end with a line break. Without it the split
 * would add an empty string at both ends, and that would become a member of the set. Line breaks
 * and indentation between words count as one separator.
 */
const splitWords = (text: string): string[] => text.trim().split(/\s+/);

/** Labels of known tools in English and Russian. */
export const TOOL_LABELS: ReadonlyMap<string, BilingualLabel> = new Map<string, BilingualLabel>([
  ['app_settings', ['Checking settings', 'Проверяю настройки']],
  ['list_resources', ['Looking up resources', 'Смотрю ресурсы']],
  ['read_resource', ['Reading a resource', 'Читаю ресурс']],
  ['session_search', ['Searching history', 'Ищу в истории']],
  ['read_chat', ['Reading an earlier chat', 'Читаю прежний чат']],
  ['request_access', ['Asking for access', 'Прошу доступ']],
  ['memory_update', ['Updating memory', 'Обновляю память']],
  ['memory_read', ['Reading memory', 'Читаю память']],
  ['propose_team_memory', ['Proposing a shared note', 'Предлагаю общую заметку']],
  ['read_mail', ['Reading mail', 'Читаю почту']],
  ['github_read', ['Looking at GitHub', 'Смотрю GitHub']],
  ['github_change', ['Preparing a change at GitHub', 'Готовлю изменение в GitHub']],
  ['skill', ['Reading a skill', 'Читаю навык']],
  ['write_file', ['Writing a file', 'Записываю файл']],
  ['trigger', ['Planning a routine', 'Планирую рутину']],
  ['remove_automation', ['Removing an automation', 'Убираю автоматизацию']],
  ['tidy_chat', ['Tidying up the chats', 'Навожу порядок в чатах']],
  ['propose_team_setup', ['Proposing a new bot', 'Предлагаю нового бота']],
  ['data_describe', ['Looking at the data', 'Смотрю данные']],
  ['data_load', ['Loading data', 'Загружаю данные']],
  ['data_sql', ['Searching the data', 'Ищу в данных']],
  ['data_change', ['Changing the data', 'Меняю данные']],
  ['data_show', ['Showing the data', 'Показываю данные']],
  ['data_export', ['Saving the data as a file', 'Сохраняю данные в файл']],
  ['agent_browser_click', ['Clicking on the page', 'Нажимаю на странице']],
  ['agent_browser_type', ['Typing on the page', 'Печатаю на странице']],
  ['agent_browser_form', ['Filling in a form', 'Заполняю форму']],
  ['agent_browser_select', ['Choosing on the page', 'Выбираю на странице']],
  ['agent_browser_press', ['Pressing a key', 'Нажимаю клавишу']],
  ['agent_browser_navigate', ['Going on in the browser', 'Перехожу в браузере']],
  ['agent_browser_tabs', ['Looking at the tabs', 'Смотрю вкладки']],
  ['agent_browser_upload', ['Uploading a file', 'Загружаю файл']],
  ['agent_browser_dialog', ['Answering the page', 'Отвечаю странице']],
  ['agent_browser_send', ['Sending from the page', 'Отправляю со страницы']],
  ['fill_login', ['Signing in', 'Выполняю вход']],
  ['request_sign_in', ['Asking you to sign in', 'Прошу вас войти']],
  ['generate_image', ['Drawing a picture', 'Рисую картинку']],
  ['generate_video', ['Making a video', 'Делаю видео']],
  ['generate_speech', ['Making a recording', 'Делаю запись']],
  ['web_search', ['Searching the web', 'Ищу в интернете']],
  ['websearch', ['Searching the web', 'Ищу в интернете']],
  ['web_fetch', ['Opening a page', 'Открываю страницу']],
  ['webfetch', ['Opening a page', 'Открываю страницу']],
  ['open', ['Opening a page', 'Открываю страницу']],
  ['snapshot', ['Looking at the page', 'Смотрю страницу']],
  ['screenshot', ['Taking a screenshot', 'Делаю снимок экрана']],
  ['wait_for_person', ['Waiting until you give the browser back', 'Жду, пока вы вернёте браузер']],
  ['wait_for_browser', ['Waiting until a browser is free', 'Жду, пока освободится браузер']],
  ['wait_for_model', ['The model is busy, trying again', 'Модель занята, пробую снова']],
  ['disk_full', ['Waiting for room: the disk is full', 'Жду места: диск заполнен']],
  ['data_locked', ['Waiting to save the answer', 'Жду, чтобы сохранить ответ']],
  ['bash', ['Running a command', 'Выполняю команду']],
  ['shell', ['Running a command', 'Выполняю команду']],
  ['coordinate_bots', ['Asking a teammate', 'Подключаю коллегу']],
  ['list_bots', ['Checking the team', 'Смотрю команду']],
  ['show_widget', ['Preparing a card', 'Готовлю карточку']],
  ['grep', ['Searching files', 'Ищу в файлах']],
  ['glob', ['Finding files', 'Ищу файлы']],
]);

/**
 * The keys are verbs that humanizeStepTitle splits off in lower case, and they are used only when
 * a path follows. The label is put before the last part of that path, so it must read well in
 * front of a file name: 'edit src/app/main.c' becomes 'Editing main.c' or 'Правлю main.c'. A path
 * without a verb gets the 'Reading' label.
 */
export const TOOL_VERB_LABELS: Record<string, BilingualLabel> = {
  file: ['Reading', 'Читаю'],
  read: ['Reading', 'Читаю'],
  edit: ['Editing', 'Правлю'],
  write: ['Writing', 'Записываю'],
};

/** Tool names that never contain user data. */
export const ALLOWED_TOOL_NAMES: ReadonlySet<string> = new Set(
  splitWords(`
    shell bash read write edit glob grep search web websearch webfetch browser computer mcp sql data
    file files image video speech calendar email gmail slack linear github memory skill skills
    routine trigger wait widget draft html publish agent subagent coordinate swarm workflow http
    curl python node git docker ssh approval decision tool multiedit notebookedit todowrite task ls
    toolsearch killshell bashoutput exitplanmode read_file write_file edit_file run_command
    search_web coordinate_bots show_widget show_html attach_file agent_browser_open
    agent_browser_click agent_browser_fill agent_browser_form agent_browser_read agent_browser_snapshot
    agent_browser_screenshot agent_browser_script agent_browser_type agent_browser_press
    agent_browser_select agent_browser_check agent_browser_hover agent_browser_drag
    agent_browser_scroll agent_browser_wait agent_browser_navigate agent_browser_tabs
    agent_browser_status agent_browser_upload agent_browser_dialog agent_browser_eval
    agent_browser_close agent_browser_send data_load data_sql data_change data_show data_describe data_export memory_update
    session_search trigger_info wait_until check_back start_thread post_to_thread list_bots
    list_threads publish_page generate_image edit_image generate_video generate_speech fill_login
    request_sign_in request_credential click double_click right_click scroll type_text keyboard_type
    press_key hotkey screenshot zoom drag move_cursor launch_app list_apps list_windows
    get_window_state run_steps run_script verify_state browser_click browser_type browser_navigate
    browser_select
  `),
);

/**
 * Servers whose tools may be shown under their full MCP name. A listed server is not enough: the
 * part after it must be in ALLOWED_TOOL_NAMES too, and a key in TOOL_LABELS does not count there.
 * So 'mcp__github__search' is shown, while 'mcp__github__read_chat' becomes 'tool', although
 * 'read_chat' alone would be shown.
 */
export const ALLOWED_MCP_SERVERS: ReadonlySet<string> = new Set(
  splitWords(`
    agents computer browser data linear phone github slack gmail calendar notion memory files
    filesystem playwright fetch search
  `),
);

/**
 * Compared with whole words of a name, which is split at underscores, dots, hyphens and changes
 * from lower to upper case. 'apiKey' therefore matches through 'key', but 'keyboard_type' does not
 * match, and plurals need their own entries. 'APIKEY' has no such boundary, which is why 'apikey'
 * is listed as well. The check also hides an MCP name whose server and tool are both allowed, such
 * as 'mcp__browser__press_key'.
 */
export const SECRET_NAME_WORDS: ReadonlySet<string> = new Set(
  splitWords(`
    leak key keys apikey token tokens secret secrets password passwd pwd cookie cookies session
    bearer credential credentials jwt fake
  `),
);

/** Russian texts about the bots' browser. The English text is the key. */
export const russianBrowser: Record<string, string> = {
  'a site, opened in my own browser': 'сайт, открытый в моём собственном браузере',
  'I opened **{title}**. You can watch it under **Screen**, and take over whenever you like. It starts like this:\n\n> {words}':
    'Я открыл **{title}**. Страницу видно на вкладке **Экран**, и вы можете в любой момент взять управление. Она начинается так:\n\n> {words}',
  'Waiting until you give the browser back': 'Жду, пока вы вернёте браузер',

  'Opened {site}': 'Открыто: {site}',
  'Read {site}': 'Прочитано: {site}',
  'Took a screenshot of {site}': 'Снимок страницы {site}',
  'Pressed “{name}” on {site}': 'Нажато «{name}» на {site}',
  'Pressed something on {site}': 'Нажатие на {site}',
  'Filled in “{name}” on {site}': 'Заполнено поле «{name}» на {site}',
  'Filled in a field on {site}': 'Заполнено поле на {site}',
  'Chose an option in “{name}” on {site}': 'Выбор в «{name}» на {site}',
  'Chose an option on {site}': 'Выбор на {site}',
  'Pressed the key {name} on {site}': 'Нажата клавиша {name} на {site}',
  'Pressed a key on {site}': 'Нажата клавиша на {site}',
  'Uploaded the file “{name}” to {site}': 'Файл «{name}» передан на {site}',
  'Uploaded a file to {site}': 'Файл передан на {site}',
  'Answered a question from {site}': 'Дан ответ на вопрос {site}',
  'Filled in a form on {site}': 'Заполнена форма на {site}',
  'Filled in the login on {site}': 'Вход на {site} заполнен',
  'Moved on from {site}': 'Переход с {site}',
  'Used “{tool}” in {service}': 'Использовано «{tool}» в {service}',
  'Press “{label}” on {site}?': 'Нажать «{label}» на {site}?',
  'Press a button without words on {site}?': 'Нажать кнопку без слов на {site}?',
  'Choose “{option}” for “{field}” on {site}?': 'Выбрать «{option}» в поле «{field}» на {site}?',
  'Fill this in on {site}?': 'Заполнить это на {site}?',
  'Fill this in on {site} and press “{label}”?': 'Заполнить это на {site} и нажать «{label}»?',
  'Fill this in on {site} and press a button without words?':
    'Заполнить это на {site} и нажать кнопку без слов?',
  'You may be signed in there, so this happens in your name.':
    'Возможно, вы там вошли в аккаунт, и это произойдёт от вашего имени.',
  'The bot has already told other sites a lot.': 'Бот уже многое сообщил другим сайтам.',
  'This goes to {receiver}.': 'Это получит {receiver}.',
  'Page: {text}': 'Страница: {text}',
  'Leads to: {address}': 'Ведёт на: {address}',
  'Pressed before: {text}': 'Нажато раньше: {text}',
  'Replaces: {text}': 'Заменяет: {text}',
  'Entered earlier: {text}': 'Введено раньше: {text}',
  'Open {site} and tell it this?': 'Открыть {site} и сообщить сайту это?',
  'The owner of this bot only lets you look at pages.':
    'Владелец этого бота разрешил только просматривать страницы.',
  'Give the file “{file}” to {site}?': 'Передать файл «{file}» сайту {site}?',
  'Several files here have this name. It is the last one, with {size} KB.':
    'Здесь несколько файлов с этим именем. Это последний из них, {size} КБ.',
  'The password comes from the bot, not from your saved logins.':
    'Пароль задаёт бот, его нет среди ваших сохранённых логинов.',
  'Say yes to a question from {site}?': 'Ответить «да» на вопрос {site}?',
  'Say no to a question from {site}?': 'Ответить «нет» на вопрос {site}?',

  'The browser is switched off in the settings.': 'Браузер выключен в настройках.',
  'This bot may not use the browser.': 'Этому боту нельзя пользоваться браузером.',
  'No Chrome or Chromium was found on this computer. Install Google Chrome, and the browser is ready at once.':
    'На этом компьютере нет Chrome или Chromium. Установите Google Chrome, и браузер сразу заработает.',
  'The browser does not start.': 'Браузер не запускается.',
  'The browser closed unexpectedly.': 'Браузер неожиданно закрылся.',
  'The browser has no page open.': 'В браузере нет открытой страницы.',
  'Too many windows are watching this browser.': 'За этим браузером следит слишком много окон.',
  'A person in another window is in control.': 'Управление у человека в другом окне.',
  'Take control first.': 'Сначала возьмите управление.',

  'Only http and https addresses can be opened.': 'Открыть можно только адреса с http или https.',
  'Addresses that contain a login are not opened.':
    'Адреса, в которых записан логин, не открываются.',
  'No page may reach Tolva itself.': 'Ни одна страница не может обратиться к самому Tolva.',
  'This address is on your own network. To open it, allow “Local network access” under Settings → All settings → Computers and browser.':
    'Этот адрес находится в вашей сети. Чтобы открыть его, разрешите «Доступ к локальной сети»: Настройки → Все настройки → Компьютеры и браузер.',
  'This address is on the network of the computer’s owner. Only their own bots can open it.':
    'Этот адрес находится в сети владельца компьютера. Открыть его могут только его собственные боты.',
  'Open these settings': 'Открыть эти настройки',
  'There is no site with this name.': 'Сайта с таким именем нет.',
  'This computer has no connection to the internet.': 'Этот компьютер не подключён к интернету.',
  'Nothing answers at this address.': 'По этому адресу никто не отвечает.',
  'The connection to this site is not safe: its certificate is not valid.':
    'Соединение с этим сайтом небезопасно: его сертификат недействителен.',
  'This site keeps redirecting the browser in a circle.': 'Этот сайт водит браузер по кругу.',
  'The site sent a file or nothing at all instead of a page.':
    'Вместо страницы сайт отдал файл или ничего.',
  'The page does not answer.': 'Страница не отвечает.',
  'This site asks for a name and password in a window of the browser. This browser cannot show such a sign-in.':
    'Этот сайт спрашивает имя и пароль в отдельном окне браузера. Такой вход этот браузер показать не может.',
  'This page is being left, and text typed there may be lost. Leave it?':
    'Страница закрывается, и введённый на ней текст может пропасть. Уйти с неё?',
};

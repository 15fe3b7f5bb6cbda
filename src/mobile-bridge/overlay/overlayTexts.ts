/*
 * Holds the overlay's texts in both languages and the language choice. `getActiveLanguage` reads
 * the stored choice, and `setActiveLanguage` stores a new one, sets it on the page's root element
 * and announces it with an event. Drawing code picks its texts with `I18N[language]`, so a
 * `Language` value is also a key of that table.
 */
import { DEFAULT_TOLVA_CLOUD_ORIGIN, FALLBACK_TOLVA_CLOUD_ORIGIN } from '../server/serverOrigin';

export type Language = 'en' | 'ru';

const cloudHost = DEFAULT_TOLVA_CLOUD_ORIGIN?.slice('https://'.length);
const fallbackHost = FALLBACK_TOLVA_CLOUD_ORIGIN?.slice('https://'.length);
const serverInputPlaceholder = DEFAULT_TOLVA_CLOUD_ORIGIN ?? 'https://tolva.example.org';

/** The code in `mobile-bridge` is built separately from the client, so it has its own texts. */
export const I18N = {
  en: {
    pillLabel: 'Tolva',
    modalTitle: 'Tolva Mobile · Connection & Legal',
    tabServer: 'Server & Pairing',
    tabAbout: 'About & Licenses',
    serverSection: 'Verified HTTPS Server (Strict Fail-Closed TLS)',
    presetLiveCloud: `Tolva Cloud · ${cloudHost} (Default)`,
    presetCanonicalCloud: `Tolva Cloud · Fallback (${fallbackHost} HTTPS)`,
    serverInputPlaceholder,
    verifyAndSave: 'Verify TLS & Save Server',
    verifying: 'Verifying HTTPS…',
    verifiedReachable: 'Verified HTTPS endpoint reachable',
    verifyFailed: 'Endpoint unreachable or rejected by strict HTTPS/TLS policy',
    pairSection: 'Pair Device (One-Time Code or Link)',
    pairPlaceholder: 'Paste pairing link (https://…/pair#code=…) or one-time code',
    pairConnectBtn: 'Connect Device',
    pairWith: 'Pair to',
    pairingBusy: 'Exchanging over TLS…',
    serverMissing: 'Enter the address of your server above, then the code.',
    pairedAs: 'Paired to',
    disconnectBtn: 'Sign Out This Device',
    securityFoot:
      'Credentials are stored only in iOS Keychain / Android Keystore. Untrusted HTTP and self-signed LAN TLS are blocked fail-closed. Codes and tokens are never logged.',
    aboutHeadline: 'Tolva Mobile (M1 · Unified Tolva Web Shell)',
    aboutMeta: 'Tolva and the open-source software that it is made with.',
    viewLicense: 'Apache-2.0 LICENSE',
    viewNotices: 'THIRD_PARTY_NOTICES',
    loadingLegal: 'Loading bundled notice…',
    noFile: 'The file did not arrive. Check the connection and try again.',
    close: 'Close',
  },
  ru: {
    pillLabel: 'Tolva',
    modalTitle: 'Tolva Mobile · Сервер и лицензии',
    tabServer: 'Сервер и привязка',
    tabAbout: 'О приложении и лицензии',
    serverSection: 'Проверенный HTTPS-сервер (строгий fail-closed TLS)',
    presetLiveCloud: `Tolva Cloud · ${cloudHost} (По умолчанию)`,
    presetCanonicalCloud: `Tolva Cloud · Резерв (${fallbackHost} HTTPS)`,
    serverInputPlaceholder,
    verifyAndSave: 'Проверить TLS и сохранить',
    verifying: 'Проверяем HTTPS…',
    verifiedReachable: 'HTTPS-сервер проверен и доступен',
    verifyFailed: 'Сервер недоступен или отклонён политикой строгого HTTPS/TLS',
    pairSection: 'Привязка устройства (одноразовый код или ссылка)',
    pairPlaceholder: 'Вставьте ссылку (https://…/pair#code=…) или одноразовый код',
    pairConnectBtn: 'Подключить устройство',
    pairWith: 'Подключить к',
    pairingBusy: 'Обмен по TLS…',
    serverMissing: 'Сначала введите выше адрес своего сервера, потом код.',
    pairedAs: 'Подключено к',
    disconnectBtn: 'Отключить это устройство',
    securityFoot:
      'Сессия хранится только в iOS Keychain / Android Keystore. Недоверенный HTTP и самоподписанный LAN TLS блокируются fail-closed. Коды и токены не пишутся в логи.',
    aboutHeadline: 'Tolva Mobile (M1 · Единый Tolva Web Shell)',
    aboutMeta: 'Tolva и открытые программы, из которых она сделана.',
    viewLicense: 'Apache-2.0 LICENSE',
    viewNotices: 'THIRD_PARTY_NOTICES',
    loadingLegal: 'Загружаем встроенный документ…',
    noFile: 'Файл не загрузился. Проверьте соединение и попробуйте ещё раз.',
    close: 'Закрыть',
  },
};

/**
 * Derived from the English table, whose values have the type `string`, so the Russian texts fit
 * too. A key missing from `ru` fails to type-check where `I18N[language]` is passed as `Texts`.
 */
export type Texts = (typeof I18N)['en'];

const LANGUAGE_KEY = 'tolva.ui.lang';

export function getActiveLanguage(): Language {
  try {
    // Anything but 'ru', including null when nothing is stored, means English. Reading can throw
    // where the browser blocks storage, and then English applies as well.
    return localStorage.getItem(LANGUAGE_KEY) === 'ru' ? 'ru' : 'en';
  } catch {
    return 'en';
  }
}

/** Stores the language. The client reads it when it next loads. */
export function setActiveLanguage(value: unknown): void {
  // Takes any value and narrows it to the two languages, so 'de' or undefined stores 'en'.
  const lang: Language = value === 'ru' ? 'ru' : 'en';
  try {
    localStorage.setItem(LANGUAGE_KEY, lang);
  } catch {
    // If the browser's storage is blocked or full, the language applies only until the page is
    // reloaded.
  }
  // Comes before the event, so that listeners reading the page's language already find the new
  // one. It also triggers the observer in `mountOverlay`, which does nothing if the view has this
  // language already, as it has when the change came from the overlay.
  document.documentElement.lang = lang;
  window.dispatchEvent(new CustomEvent('tolva:lang-change', { detail: { lang } }));
}

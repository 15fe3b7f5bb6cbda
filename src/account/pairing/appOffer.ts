import type { installerUrl, Platform } from '../../shell/device/installer';

export interface AppOffer {
  eyebrow: string;
  title: string;
  text: string;
  /** Undefined while there is no build for the platform. */
  app?: Parameters<typeof installerUrl>[0];
  label: string;
  /** Shown on the button, below its label. */
  caption?: string;
  note?: string;
}

const mac: AppOffer = {
  eyebrow: 'Нативное приложение · установка в 1 клик',
  title: 'Tolva для Mac (.pkg)',
  text: 'Работает в строке меню, быстрее и с доступом к вашему Mac',
  app: 'mac-arm',
  label: 'Установить на этот компьютер (1 клик)',
};

const offers: Partial<Record<Platform, AppOffer>> = {
  'mac-arm': mac,
  // The chip is unknown, so the button names the chip that the app needs.
  'mac-universal': { ...mac, label: 'Скачать .pkg', caption: 'Mac · Apple Silicon (M1–M5)' },
  'mac-intel': {
    eyebrow: 'Mac · скоро',
    title: 'Tolva для Intel Mac (.pkg)',
    text: 'Отдельная сборка для этого Mac готовится. Начните безопасно в облаке сейчас — без установки и неработающих ссылок.',
    label: 'Скоро',
  },
  windows: {
    eyebrow: 'Windows · установка в 1 клик',
    title: 'Tolva для Windows (.exe)',
    text: 'Работает в трее, быстрее и с доступом к вашему компьютеру',
    app: 'windows',
    label: 'Скачать .exe',
    caption: 'Установить на этот компьютер (1 клик)',
    note: 'В Chrome или Edge можно установить Tolva как PWA в 1 клик: без SmartScreen и антивирусных предупреждений.',
  },
};

export const findAppOffer = (platform: Platform): AppOffer | undefined => offers[platform];

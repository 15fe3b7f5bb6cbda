/*
 * Lists four badges for one Mac: two permissions granted by macOS and two switches set by the
 * user. They are kept apart because either kind can be off while the other is on. Each entry
 * carries its own icons, text and data attributes, so one loop draws them all.
 */
import { Check, Minus, ToggleLeft, ToggleRight } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import type { MacDevice } from './macDevice';
import './macs.css';

/** The macOS permissions, and the switches that the user has set on the Mac. */
export function MacPermissionBadges({ computer }: { computer: MacDevice }) {
  const { t } = useI18n();
  const { tcc, viewEnabled, controlEnabled } = computer;
  // Both pairs are ordered off, then on, because the loop picks index 1 for a badge that is on and
  // 0 otherwise.
  const permissionIcons = [Minus, Check] as const;
  const switchIcons = [ToggleLeft, ToggleRight] as const;
  const badges = [
    {
      icons: permissionIcons,
      isOn: tcc.screenRecording,
      text: tcc.screenRecording ? t('Экран: разрешено') : t('Экран: нет права'),
      marks: { 'data-mac-tcc-r17': 'screen' },
    },
    {
      icons: permissionIcons,
      isOn: tcc.accessibility,
      text: tcc.accessibility ? t('Управление: разрешено') : t('Управление: нет права'),
      marks: { 'data-mac-tcc-r17': 'control' },
    },
    {
      icons: switchIcons,
      isOn: viewEnabled,
      text: viewEnabled ? t('Просмотр: вкл') : t('Просмотр: выкл'),
      marks: { 'data-mac-toggle-r17': 'view' },
    },
    {
      icons: switchIcons,
      isOn: controlEnabled,
      text: controlEnabled ? t('Управление: вкл') : t('Управление: выкл'),
      marks: { 'data-mac-toggle-r17': 'control' },
    },
  ];
  return (
    <ul className="mac-r17__badges">
      {badges.map(({ icons, isOn, text, marks }) => {
        const Icon = icons[isOn ? 1 : 0];
        // The text is also the React key, so the four texts must differ. The two that begin with
        // the same word differ in their endings.
        return (
          <li key={text} className={isOn ? 'is-on' : undefined} {...marks}>
            <Icon aria-hidden="true" />
            {text}
          </li>
        );
      })}
    </ul>
  );
}

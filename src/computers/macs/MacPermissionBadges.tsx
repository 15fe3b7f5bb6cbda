import { Check, Minus } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import type { MacDevice } from './macDevice';
import './macs.css';

/** What macOS allows, and what the user has switched on at the Mac itself. */
export function MacPermissionBadges({ computer }: { computer: MacDevice }) {
  const { t } = useI18n();
  const { tcc, viewEnabled, controlEnabled } = computer;
  const badges = [
    {
      isOn: tcc.screenRecording,
      text: tcc.screenRecording ? t('Экран: разрешено') : t('Экран: нет права'),
      marks: { 'data-mac-tcc-r17': 'screen' },
    },
    {
      isOn: tcc.accessibility,
      text: tcc.accessibility ? t('Управление: разрешено') : t('Управление: нет права'),
      marks: { 'data-mac-tcc-r17': 'control' },
    },
    {
      isOn: viewEnabled,
      text: viewEnabled ? t('Просмотр: вкл') : t('Просмотр: выкл'),
      marks: { 'data-mac-toggle-r17': 'view' },
    },
    {
      isOn: controlEnabled,
      text: controlEnabled ? t('Управление: вкл') : t('Управление: выкл'),
      marks: { 'data-mac-toggle-r17': 'control' },
    },
  ];
  return (
    <ul className="mac-r17__badges">
      {badges.map(({ isOn, text, marks }) => (
        <li key={text} className={isOn ? 'is-on' : undefined} {...marks}>
          {isOn ? <Check aria-hidden="true" /> : <Minus aria-hidden="true" />}
          {text}
        </li>
      ))}
    </ul>
  );
}

import type { PermissionPane } from '../../engine/desktopBridge';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { canOpenPermissionPanes, openPermissionPane } from '../browserSettings/macPermissions';
import type { TccState } from './bridgeStatus';

/**
 * The two macOS permissions that the desktop app needs to see and control the screen, each with a
 * button that opens its page in the system settings.
 */
export function TccChecklist({ tcc }: { tcc: TccState }) {
  const { t } = useI18n();
  const canOpen = canOpenPermissionPanes();
  const rows: [PermissionPane, string, boolean][] = [
    ['accessibility', t('Универсальный доступ (Accessibility)'), tcc.accessibility],
    ['screen', t('Запись экрана (Screen Recording)'), tcc.screenRecording],
  ];
  return (
    <>
      <div className="rows rows--plain">
        {rows.map(([pane, label, isGranted]) => (
          <SettingsRow
            key={pane}
            dataAttributes={{ 'data-ub19f-tcc': pane }}
            label={label}
            trailing={
              isGranted ? (
                <Pill tone="success">{t('Выдано')}</Pill>
              ) : (
                canOpen && (
                  <Button size="sm" onClick={() => openPermissionPane(pane)}>
                    {t('Открыть настройки macOS')}
                  </Button>
                )
              )
            }
          />
        ))}
      </div>
      {!canOpen && <p>{t('Откройте Системные настройки → Конфиденциальность и безопасность.')}</p>}
    </>
  );
}

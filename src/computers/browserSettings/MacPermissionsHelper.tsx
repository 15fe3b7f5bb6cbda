import { type ReactNode, useEffect, useState } from 'react';
import type { PermissionPane } from '../../engine/desktopBridge';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import {
  askMacPermissions,
  canOpenPermissionPanes,
  getTolvaBridgeObject,
  openPermissionPane,
  relaunchApp,
} from './macPermissions';

const panes: [PermissionPane, string][] = [
  ['accessibility', '1. Открыть «Универсальный доступ»'],
  ['screen', '2. Открыть «Запись экрана»'],
];

/**
 * Guides the user through the two macOS permissions that bots need to see and control the screen.
 */
export function MacPermissionsHelper({ recheck }: { recheck: ReactNode }) {
  const { t } = useI18n();
  const [canOpen] = useState(canOpenPermissionPanes);
  const [hasFailed, setHasFailed] = useState(false);
  const [hasOpened, setHasOpened] = useState(false);

  const open = async (pane: PermissionPane) => {
    if (await openPermissionPane(pane)) setHasOpened(true);
    else setHasFailed(true);
  };

  // biome-ignore lint/correctness/useExhaustiveDependencies: runs once, so that macOS asks only once
  useEffect(() => {
    if (!canOpen) return;
    let isShown = true;
    askMacPermissions().then((isAsked) => {
      if (isShown && !isAsked) void open('accessibility');
    });
    return () => {
      isShown = false;
    };
  }, []);

  const head = (
    <>
      <strong>{t('Нужны права macOS (Универсальный доступ и Запись экрана)')}</strong>
      <p>{t('Без них Tolva не видит экран и не может нажимать за вас на этом компьютере.')}</p>
    </>
  );
  if (canOpen && !hasFailed) {
    return (
      <div className="mac-permissions" data-permissions-native="">
        {head}
        <div className="surface-setup__buttons">
          {panes.map(([pane, text]) => (
            <Button
              key={pane}
              variant="primary"
              size="sm"
              data-perm-open={pane}
              onClick={() => open(pane)}
            >
              {t(text)}
            </Button>
          ))}
        </div>
        {hasOpened && (
          <p role="status">
            {t('Включите Tolva в открывшемся окне Системных настроек и вернитесь сюда.')}
          </p>
        )}
        <div className="surface-setup__buttons">
          {getTolvaBridgeObject()?.relaunch && (
            <Button
              size="sm"
              data-perm-relaunch=""
              onClick={async () => setHasFailed(!(await relaunchApp()))}
            >
              {t('Перезапустить Tolva')}
            </Button>
          )}
          {recheck}
        </div>
      </div>
    );
  }
  return (
    <div className="mac-permissions" data-permissions-manual="">
      {head}
      {hasFailed && (
        <p role="alert">
          {t('Не удалось открыть Системные настройки автоматически. Сделайте это вручную:')}
        </p>
      )}
      <ol>
        <li>{t('Откройте Системные настройки → Конфиденциальность и безопасность.')}</li>
        <li>{t('В разделах «Универсальный доступ» и «Запись экрана» включите Tolva.')}</li>
        <li>{t('Перезапустите приложение Tolva и нажмите «Проверить снова».')}</li>
      </ol>
      <div className="surface-setup__buttons">{recheck}</div>
    </div>
  );
}

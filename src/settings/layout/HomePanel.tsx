/*
 * Draws the settings panels that are reached from the home page by picking a function from a table
 * keyed by panel id. Most entries only combine existing screens and cards. Two groups are built
 * here: the choice of mascot style, which reads and writes the shared pack store, and the
 * browser's notification permission, which is kept in local state.
 */
import { type ReactNode, useState } from 'react';
import { mascotPacks } from '../../bots/avatar/looks/catalogue';
import { setMascotPack, useMascotPack } from '../../bots/avatar/looks/packStore';
import { MascotAvatar } from '../../bots/avatar/MascotAvatar';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { Screen } from '../../shell/screens/Screen';
import { HelpPage } from '../help/HelpPage';
import type { HomePanelId } from './homeRows';
import { SettingsBody } from './SettingsBody';
import { BotPermissions, TelegramPanels } from './SettingsPanel';
import './HomePanel.css';

function MascotStyles() {
  const { t } = useI18n();
  // The checked radio button follows the store and not the click itself, so the selection moves
  // once setMascotPack has changed the pack.
  const current = useMascotPack();
  return (
    <SettingsGroup title={t('Стиль мордочек')} testId="packs">
      <div
        className="settings-packs"
        role="radiogroup"
        aria-label={t('Стиль мордочек')}
        data-r18-packs-settings=""
      >
        {mascotPacks.map(({ id, letter }) => (
          <label key={id} data-r18-pack={id}>
            <input
              type="radio"
              name="mascot-pack"
              checked={id === current}
              onChange={() => setMascotPack(id)}
            />
            <MascotAvatar face="fox" color="orange" packId={id} size={44} />
            <span>
              {letter} · {t(`avatar.pack.${id}`)}
            </span>
          </label>
        ))}
      </div>
    </SettingsGroup>
  );
}

/**
 * The keys are the three values of Notification.permission, plus 'missing' for browsers without
 * that interface.
 */
const permissionTexts = {
  granted: 'Разрешены. Включаются у каждого бота в его настройках.',
  denied: 'Запрещены в браузере — разрешите их в настройках сайта.',
  missing: 'Этот браузер не поддерживает уведомления.',
  default: 'Разрешите, чтобы бот мог сообщить, что закончил.',
};

/**
 * The test must come first, because reading the Notification global where it does not exist throws
 * an error.
 */
const readPermission = (): keyof typeof permissionTexts =>
  'Notification' in window ? Notification.permission : 'missing';

function SystemNotifications() {
  const { t } = useI18n();
  // The function itself is passed, so the permission is read once, on mount. A later change in the
  // browser's site settings shows up after the panel is mounted again.
  const [permission, setPermission] = useState(readPermission);
  // The promise gives the new permission, which updates the text and removes the button. If it is
  // rejected, the state stays as it was. The button appears only for 'default', so this does not
  // run where the interface is missing.
  const requestPermission = () => Notification.requestPermission().then(setPermission, () => {});
  return (
    <SettingsGroup title={t('Этот браузер')} testId="browser-notify">
      <SettingsRow
        testId="system-notify"
        label={t('Системные уведомления')}
        sub={t(permissionTexts[permission])}
        trailing={
          permission === 'default' && (
            <Button data-r18-notify-allow="" onClick={requestPermission}>
              {t('Разрешить')}
            </Button>
          )
        }
      />
    </SettingsGroup>
  );
}

/**
 * Functions, so that elements are created just for the panel that is shown. The Record type makes
 * the compiler demand an entry for each HomePanelId.
 */
const panels: Record<HomePanelId, () => ReactNode> = {
  permissions: () => <BotPermissions isBrief />,
  passkeys: () => <Screen name="PasskeysPanel" props={{ signedIn: true }} />,
  computers: () => (
    <>
      <Screen name="UnifiedBridgeCard" />
      <Screen name="ConnectedMacsSection" />
      <Screen name="MyComputersSection" />
    </>
  ),
  archive676: () => (
    <>
      <div className="settings-card" data-archive676-settings="">
        <Screen name="ArchivedBotsList" />
      </div>
      <Screen name="ArchivedChats" />
    </>
  ),
  importBots: () => (
    <div className="settings-card" data-seq86-settings="">
      <Screen name="ImportBotsSection" />
    </div>
  ),
  notifications: () => (
    <>
      <SystemNotifications />
      <TelegramPanels />
    </>
  ),
  // The mascot styles are placed above the body of the ordinary appearance tab, which is reused
  // here.
  appearance: () => (
    <>
      <MascotStyles />
      <SettingsBody tab="appearance" />
    </>
  ),
  help: () => <HelpPage />,
};

/** A panel that opens from the settings home page and is not a settings tab. */
export function HomePanel({ panel, title }: { panel: HomePanelId; title: string }) {
  // The entry is called as a plain function and not rendered as a component. A hook used directly
  // in an entry would therefore belong to HomePanel and break the hook order when the panel
  // changes, so hooks must stay inside the components that the entries return.
  return (
    <div role="tabpanel" className="settings-panel" aria-label={title}>
      {panels[panel]()}
    </div>
  );
}

/*
 * Renders the parts of the settings that are not tabs, picked by panel id inside one labelled
 * container. The bot and Telegram parts are exported as well, so they can be shown without that
 * container.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { EmptyState } from '../../shell/kit/EmptyState';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { TelegramSettingsCard } from '../tabs/TelegramSettingsCard';
import type { SettingsPanelId } from './settingsMenu';

interface BotPermissionsProps {
  /** Shortens the message for workspaces without bots to one line. */
  isBrief?: boolean;
}

export function BotPermissions({ isBrief = false }: BotPermissionsProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // Falls back to the first bot when none is selected. With an empty list the result is undefined,
  // which leads to the empty state below.
  const bot = useStore(engine, (state) => state.selectedBot ?? state.bots[0]);
  if (!bot) {
    return (
      <EmptyState
        compact
        title={t('Ботов пока нет')}
        description={!isBrief && t('Создайте бота, чтобы настроить его права.')}
      />
    );
  }
  // From here on `bot` is certain to exist. The name in the card and both screens use the same
  // one, so they always describe the same bot.
  return (
    <>
      <p className="settings-card">{t('Права текущего бота: {value0}', { value0: bot.name })}</p>
      <Screen name="BotAccessLevel" props={{ bot }} />
      <Screen name="BotAccessPanel" props={{ bot }} />
    </>
  );
}

/**
 * The type demands a title for every panel id, so a new id won't compile without one. The titles
 * are translated and serve as the container's accessible name, not as a visible heading.
 */
const panelTitles: Record<SettingsPanelId, string> = {
  telegram: 'Мессенджеры',
  permissions: 'Права и одобрения',
  passkeys: 'Passkey и 2FA',
  legal: 'Правовые документы',
};

/**
 * Adds no element of its own, so the two parts become direct children of whatever surrounds them.
 */
export const TelegramPanels = () => (
  <>
    <TelegramSettingsCard />
    <Screen name="TelegramBridgePanel" />
  </>
);

/** A part of the settings that is not a settings tab. */
export function SettingsPanel({ panel }: { panel: SettingsPanelId }) {
  const { t } = useI18n();
  return (
    <div role="tabpanel" className="settings-panel" aria-label={t(panelTitles[panel])}>
      {panel === 'telegram' && <TelegramPanels />}
      {panel === 'permissions' && <BotPermissions />}
      {panel === 'passkeys' && <Screen name="PasskeysPanel" props={{ signedIn: true }} />}
    </div>
  );
}

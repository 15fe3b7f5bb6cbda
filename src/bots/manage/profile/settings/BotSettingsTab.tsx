/*
 * Lays out the settings of one bot: the groups from `useSettingsRows`, then the access panel, the
 * controls of `ManageBot` and a button to the general settings. The rows bring their own handlers,
 * so this component only draws them.
 */
import type { Bot } from '../../../../engine/records/types';
import { useI18n } from '../../../../i18n/I18nProvider';
import { Button } from '../../../../shell/kit/Button';
import { SettingsGroup } from '../../../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../../../shell/kit/SettingsRow';
import { Screen } from '../../../../shell/screens/Screen';
import { useWorkspace } from '../../../../shell/screens/useWorkspace';
import { ManageBot } from './ManageBot';
import { useSettingsRows } from './useSettingsRows';
import './BotSettingsTab.css';

interface BotSettingsTabProps {
  bot: Bot;
  /**
   * Runs when the user switches to advanced mode, and is also passed on for when the bot is
   * archived.
   */
  onClose: () => void;
}

export function BotSettingsTab({ bot, onClose }: BotSettingsTabProps) {
  const { t } = useI18n();
  const { callbacks } = useWorkspace();
  // Titles serve as React keys here, and labels do so within a group, so neither may repeat among
  // its siblings.
  const groups = useSettingsRows(bot, onClose);
  return (
    <div className="bot-settings-463">
      {groups.map(({ title, rows }) => (
        <SettingsGroup key={title} title={title}>
          {rows.map(({ Icon, label, value, press }) => (
            <SettingsRow
              key={label}
              className="bot-settings-row-463"
              icon={<Icon />}
              label={label}
              value={value}
              onClick={press}
            />
          ))}
        </SettingsGroup>
      ))}
      <Screen name="BotAccessPanel" props={{ bot }} />
      <ManageBot bot={bot} onHidden={onClose} />
      <Button variant="ghost" onClick={() => callbacks.onOpenSettings('general')}>
        {t('Открыть настройки')}
      </Button>
    </div>
  );
}

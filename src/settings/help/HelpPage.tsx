import { useI18n } from '../../i18n/I18nProvider';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { helpEntries } from './helpEntries';
import { useHelpDialog } from './useHelpDialog';
import { VersionCard } from './VersionCard';

/** The help menu as a settings page, because phones have no help button in the sidebar. */
export function HelpPage() {
  const { t } = useI18n();
  const { dialog, open } = useHelpDialog();
  return (
    <>
      <SettingsGroup>
        {helpEntries.map(({ id, label, Icon }) => (
          <SettingsRow
            key={id}
            icon={<Icon />}
            label={t(label)}
            opensDialog
            onClick={() => open(id)}
          />
        ))}
      </SettingsGroup>
      <VersionCard />
      {dialog}
    </>
  );
}

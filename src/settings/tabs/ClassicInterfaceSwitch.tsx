import { useI18n } from '../../i18n/I18nProvider';
import { setR18Ui, useR18Ui } from '../../shell/device/useR18Ui';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { SettingsSwitch } from '../../shell/kit/Switch';
import { useWorkspace } from '../../shell/screens/useWorkspace';

/**
 * Switches between the current and the classic interface. Then opens the settings page with this
 * switch, so that the user can switch back.
 */
export function ClassicInterfaceSwitch() {
  const { t } = useI18n();
  const { navigation } = useWorkspace();
  const isModernUi = useR18Ui();
  const change = (isClassic: boolean) => {
    navigation.setSettingsTab('appearance');
    setR18Ui(!isClassic);
  };
  return (
    <SettingsGroup testId="classic-ui">
      <SettingsRow
        label={t('Классический вид')}
        sub={t('Прежние экраны ботов, настроек и приложений')}
        trailing={
          <SettingsSwitch label={t('Классический вид')} checked={!isModernUi} onChange={change} />
        }
      />
    </SettingsGroup>
  );
}

/*
 * Puts the current account, the account switch, a shortcut to the device settings and the sign-out
 * into one dialog. Switching and signing out both receive `onClose`, so the dialog goes away once
 * either reports that it is done.
 */
import { QrCode } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { Pill } from '../../shell/kit/Pill';
import { Row } from '../../shell/kit/Row';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { SignOut } from './SignOut';
import { SwitchAccount } from './SwitchAccount';
import { useSessionInfo } from './useSessionInfo';
import './AccountDialog.css';

/** Shows the current account and the options to switch accounts or sign out. */
export function AccountDialog({ onClose }: { onClose: () => void }) {
  const { t } = useI18n();
  const { engine, navigation } = useWorkspace();
  // Read through `useStore`, so the dialog follows a change of the session. Sign-out is rendered
  // only for the kind `session`; a `loopback` owner has no session to end.
  const session = useStore(engine, (state) => state.session);
  const { name, place } = useSessionInfo();
  // Closes the dialog as well, so that it does not stay open over the settings.
  const openDevices = () => {
    onClose();
    navigation.openSettings('devices');
  };
  return (
    <AppModal title={t('Аккаунты Tolva')} className="account-dialog" onClose={onClose}>
      <div className="account-dialog__parts">
        <div className="rows">
          <Row
            isMultiline
            title={<strong>{name}</strong>}
            aside={<Pill tone="success">{t('Текущий')}</Pill>}
            note={place}
          />
        </div>
        <SwitchAccount onSwitched={onClose} />
        <div className="rows">
          <Row
            mark={<QrCode aria-hidden="true" />}
            title={t('Подключить по QR-коду')}
            note={t('Для телефона или другого браузера')}
            press={{ onClick: openDevices }}
          />
        </div>
        {session?.kind === 'session' && <SignOut onDone={onClose} />}
      </div>
    </AppModal>
  );
}

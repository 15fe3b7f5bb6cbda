import { useI18n } from '../../i18n/I18nProvider';
import { useStore } from '../../shell/kit/useStore';
import { personTitle } from '../../shell/screens/personTitle';
import { useWorkspace } from '../../shell/screens/useWorkspace';

/** The name of the signed-in user and where the session comes from. */
export function useSessionInfo(): {
  name: string;
  place: string;
  /** True on the engine's own computer. */
  isLocal: boolean;
} {
  const { t } = useI18n();
  const session = useStore(useWorkspace().engine, (state) => state.session);
  if (session?.kind === 'loopback') {
    const name = personTitle({ session, cloudSession: null });
    return { name, place: t('Локальная сессия на этом компьютере'), isLocal: true };
  }
  const label = session?.kind === 'session' ? session.label : '';
  const masked = session?.kind === 'cloud_account' ? session.emailMasked : '';
  const place = t('Подключённая сессия');
  return { name: masked || label || place, place, isLocal: false };
}

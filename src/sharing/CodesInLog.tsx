import { useI18n } from '../i18n/I18nProvider';
import { useStore } from '../shell/kit/useStore';
import { useWorkspace } from '../shell/screens/useWorkspace';
import { SharingNotice } from './SharingNotice';

/** Guests sign in by a code, and while no letters are sent only the owner of the engine sees it. */
export function CodesInLog() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const session = useStore(engine, (state) => state.session);
  if (!session || !('codesInLog' in session)) return null;
  return (
    <SharingNotice testId="codes-in-log">
      {session.kind === 'loopback'
        ? t(
            'Этот Tolva пока не отправляет писем. Когда гость будет входить, его код появится здесь, на вашем экране: передайте его сами.',
          )
        : t(
            'Этот Tolva пока не отправляет писем. Когда гость будет входить, его код появится на экране у владельца этого Tolva, и он его передаст.',
          )}
    </SharingNotice>
  );
}

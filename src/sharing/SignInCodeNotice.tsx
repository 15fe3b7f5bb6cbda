/*
 * Shows who will see a guest's sign-in code, depending on the session in the engine's store. It
 * renders nothing without a session or without a codesInLog key, whose value is not read. A
 * loopback session is told that the code appears on this screen, other sessions that it appears on
 * the owner's.
 */
import { useI18n } from '../i18n/I18nProvider';
import { useStore } from '../shell/kit/useStore';
import { useWorkspace } from '../shell/screens/useWorkspace';
import { SharingNotice } from './SharingNotice';

/** Asks the owner to pass on the guests' sign-in codes, because this engine cannot send e-mail. */
export function SignInCodeNotice() {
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

import { useI18n } from '../i18n/I18nProvider';
import { useStore } from '../shell/kit/useStore';
import { useWorkspace } from '../shell/screens/useWorkspace';
import { SharingNotice } from './SharingNotice';

/** Guests sign in by a code, and while no letters are sent only the owner can find it. */
export function CodesInLog() {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const isInLog = useStore(engine, ({ session }) => session && 'codesInLog' in session);
  if (!isInLog) return null;
  return (
    <SharingNotice testId="codes-in-log">
      {t(
        'Этот Tolva пока не отправляет писем. Код, с которым войдёт гость, появится в журнале движка (в терминале на его компьютере): передайте его сами.',
      )}
    </SharingNotice>
  );
}

/*
 * Puts the mail and GitHub sections under one shared action and shows its outcome below them,
 * followed by the time of the last check.
 */
import { useMemo } from 'react';
import { formatDateTime } from '../../engine/storageFormat';
import { useI18n } from '../../i18n/I18nProvider';
import { FormError } from '../../shell/kit/FormError';
import { useAction } from '../../shell/kit/useAction';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { GithubSection } from './GithubSection';
import { MailSection } from './MailSection';

/** The mail accounts and the GitHub account that bots use. */
export function MailAndGithubPanel() {
  const { t } = useI18n();
  const { workspaceStore } = useWorkspace();
  // One action for both sections means that work in one disables the operation buttons of the
  // other, and that a single error or success line serves both.
  const action = useAction();
  // Both values are read here just to notice new responses; the sections subscribe to the store
  // themselves.
  const email = useStore(workspaceStore, (state) => state.email);
  const github = useStore(workspaceStore, (state) => state.github);
  // biome-ignore lint/correctness/useExhaustiveDependencies: the time of the check is the time of the engine's last response
  const checkedAt = useMemo(() => Date.now(), [email, github]);
  return (
    <>
      <MailSection action={action} />
      <GithubSection action={action} />
      {action.error && <FormError>{action.error}</FormError>}
      {action.done && <p role="status">{action.done}</p>}
      <p className="apps-note">
        <strong>{t('Проверено через API Tolva')}</strong> {t('Последняя проверка:')}{' '}
        {formatDateTime(checkedAt)}
        {t('. Неподдерживаемые сервисы не добавляются.')}
      </p>
    </>
  );
}

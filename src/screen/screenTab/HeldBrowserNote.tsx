/*
 * Tells the user that the bot is waiting and offers a button that releases the browser through
 * `changeScreenControl`. `useAction` tracks the request and supplies the error text.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { FormError } from '../../shell/kit/FormError';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { DoneHandBackButton } from '../browser/DoneHandBackButton';
import { changeScreenControl } from './controlledScreens';
import './HeldBrowserNote.css';

/** Shown in the chat while a bot waits because its user controls the browser. */
export function HeldBrowserNote({ botId }: { botId: string }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  // The callback returns one fixed text, so the user does not see the cause of a failure.
  const { running, run, error } = useAction(() =>
    t('Не удалось вернуть управление боту. Попробуйте ещё раз.'),
  );
  // There is one action here, so any non-null `running` both marks the button as pending and
  // blocks a second press.
  return (
    <div className="held-browser" role="status">
      <p>{t('Браузер бота ещё у вас, поэтому бот ждёт.')}</p>
      <DoneHandBackButton
        pending={running !== null}
        disabled={running !== null}
        onClick={() => run('release', () => changeScreenControl(engine.api, botId, 'release'))}
      />
      {error && <FormError>{error}</FormError>}
    </div>
  );
}

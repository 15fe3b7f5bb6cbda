/*
 * Renders a labelled switch that saves whether a bot may use the browser. A change goes to the
 * server first, then the engine refreshes its bots, and the position of the switch follows the
 * `bot` prop rather than a local copy. The switch is disabled while an action runs, and a failure
 * appears as an alert below it.
 */
import { patchBot } from '../../engine/endpoints/bots';
import { getErrorStatus } from '../../engine/errors';
import type { Bot } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { translate } from '../../i18n/translate';
import { Switch } from '../../shell/kit/Switch';
import { useAction } from '../../shell/kit/useAction';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { botDisplayName } from '../browser/browserNotice';

function formatSaveError(failure: unknown): string {
  const status = getErrorStatus(failure);
  // These two statuses mean that the server refused the change, so this text does not suggest
  // another try.
  return status === 401 || status === 403
    ? translate('Сервер не разрешает это изменение в текущем рабочем пространстве.')
    : translate('Не удалось сохранить. Попробуйте ещё раз.');
}

/** Switches the browser of a bot on or off. */
export function AllowBrowserSwitch({ bot }: { bot: Bot }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { running, run, error } = useAction(formatSaveError);
  const label = t('Разрешить {value0} использовать браузер', { value0: botDisplayName(bot.name) });
  const allow = (browser: boolean) =>
    run('toggle', async () => {
      await patchBot(engine.api, bot.id, { browser });
      await engine.refreshBots();
    });
  return (
    <>
      <div className="comp589-allow">
        <span aria-hidden="true">{label}</span>
        <Switch
          label={label}
          checked={bot.browser !== false}
          disabled={running !== null}
          onChange={allow}
        />
      </div>
      {error && <p role="alert">{error}</p>}
    </>
  );
}

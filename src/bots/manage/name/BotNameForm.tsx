/*
 * Renames a bot with a patch request and then refreshes the bot list, both within one action that
 * supplies the saving state and the error shown below the form.
 */
import { patchBot } from '../../../engine/endpoints/bots';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { FormError } from '../../../shell/kit/FormError';
import { NameForm } from '../../../shell/kit/NameForm';
import { useAction } from '../../../shell/kit/useAction';
import { useWorkspace } from '../../../shell/screens/useWorkspace';

export function BotNameForm({ bot, onClose }: { bot: Bot; onClose: () => void }) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const { running, run, error } = useAction();
  return (
    <>
      <NameForm
        className="bot-name-form"
        label={t('Название')}
        submit={t('Сохранить')}
        name={bot.rawName ?? bot.name}
        isSaving={running !== null}
        onSubmit={(name) =>
          run('save', async () => {
            // The order matters: the refresh fetches the new name, and a rejected patch skips it,
            // so the list stays as it was.
            await patchBot(engine.api, bot.id, { name });
            await engine.refreshBots();
          })
        }
        onClose={onClose}
      />
      {error && <FormError>{error}</FormError>}
    </>
  );
}

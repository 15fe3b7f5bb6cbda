/*
 * Shows the controls for connecting, duplicating and archiving a bot. Duplicating first creates
 * the copy on the engine, then stores the look and appearance under the new id, and refreshes the
 * engine state last. `useAction` tracks the run, which marks the row as busy and supplies the
 * error shown below the group.
 */
import { Copy, Plug } from 'lucide-react';
import { getBotAppearance } from '../../../../engine/botAppearance';
import { duplicateBot } from '../../../../engine/endpoints/bots';
import { EngineError } from '../../../../engine/errors';
import type { Bot } from '../../../../engine/records/types';
import { saveBotAppearance } from '../../../../engine/saveBotAppearance';
import { useI18n } from '../../../../i18n/I18nProvider';
import type { EngineState } from '../../../../shell/engineState/types';
import { FormError } from '../../../../shell/kit/FormError';
import { Row } from '../../../../shell/kit/Row';
import { SettingsGroup } from '../../../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../../../shell/kit/SettingsRow';
import { useAction } from '../../../../shell/kit/useAction';
import { Screen } from '../../../../shell/screens/Screen';
import { useWorkspace } from '../../../../shell/screens/useWorkspace';
import { defaultMascotLook } from '../../../avatar/looks/defaultLook';
import { getMascotLook, saveMascotLook } from '../../../avatar/looks/lookStore';

/**
 * Duplicates a bot with its look. The look must be copied here, because only the device stores
 * it.
 */
async function duplicateWithLook(engine: EngineState, bot: Bot): Promise<void> {
  const copy = await duplicateBot(engine.api, bot.id);
  // The look and appearance are stored by bot id, so without one there is nothing to attach them
  // to.
  if (!copy.id) throw new EngineError('The engine named no copy', 502);
  // If no look was stored, the default is derived from the original's id and color, not from those
  // of the copy. This way the copy gets the look that belongs to the original.
  saveMascotLook(
    copy.id,
    getMascotLook(bot.id) ?? defaultMascotLook(bot.id || bot.name, bot.color),
  );
  const appearance = getBotAppearance(bot.id);
  // Written only if the original has an appearance of its own.
  if (appearance) saveBotAppearance(copy.id, appearance);
  // Comes last, so that the look is already stored when the refreshed data arrives with the new
  // bot.
  await engine.refreshAll();
}

interface ManageBotProps {
  bot: Bot;
  onHidden: () => void;
}

export function ManageBot({ bot, onHidden }: ManageBotProps) {
  const { t } = useI18n();
  const { engine, callbacks } = useWorkspace();
  const { running, run, error } = useAction();
  const duplicate = async () => {
    // The notice depends on the result of `run`, so a failed copy shows only the error.
    if (await run('duplicate', () => duplicateWithLook(engine, bot))) {
      engine.setNotice(t('Бот скопирован'));
    }
  };
  return (
    <>
      <SettingsGroup title={t('Управление ботом')}>
        <SettingsRow
          className="bot-settings-row-463"
          icon={<Plug />}
          label={t('Подключить')}
          onClick={() => callbacks.onOpenSettings('computers')}
        />
        <Row
          className="bot-settings-manage-row"
          mark={<Copy aria-hidden="true" />}
          title={t('Дублировать бота')}
          isBusy={running !== null}
          press={{ onClick: duplicate }}
        />
        <Screen name="ArchiveBotControl" props={{ bot, onArchived: onHidden }} />
      </SettingsGroup>
      {error && <FormError>{error}</FormError>}
    </>
  );
}

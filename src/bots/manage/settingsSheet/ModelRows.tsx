/*
 * Shows which model a bot uses as a single row that opens the workspace's flow for connecting an
 * AI.
 */
import { Cpu } from 'lucide-react';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { SettingsGroup } from '../../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../../shell/kit/SettingsRow';
import { useStore } from '../../../shell/kit/useStore';
import { useWorkspace } from '../../../shell/screens/useWorkspace';
import { modelName } from '../modelName';

export function ModelRows({ bot }: { bot: Bot }) {
  const { t } = useI18n();
  const { engine, callbacks } = useWorkspace();
  // The name is looked up among the engine's instances, so it follows changes to them. A missing
  // name is replaced in the row by a text saying that no model is chosen.
  const name = useStore(engine, (state) => modelName(bot, state.instances));
  return (
    <SettingsGroup title={t('Этот разговор')} testId="conversation">
      <SettingsRow
        testId="model"
        icon={<Cpu />}
        label={t('Модель')}
        value={name ?? t('Модель не выбрана')}
        onClick={callbacks.onConnectAI}
      />
    </SettingsGroup>
  );
}

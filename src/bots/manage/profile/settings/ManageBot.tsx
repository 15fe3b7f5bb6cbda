import { Copy, Plug } from 'lucide-react';
import type { Bot } from '../../../../engine/records/types';
import { useI18n } from '../../../../i18n/I18nProvider';
import { FormError } from '../../../../shell/kit/FormError';
import { Row } from '../../../../shell/kit/Row';
import { SettingsGroup } from '../../../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../../../shell/kit/SettingsRow';
import { useAction } from '../../../../shell/kit/useAction';
import { Screen } from '../../../../shell/screens/Screen';
import { useWorkspace } from '../../../../shell/screens/useWorkspace';
import { duplicateWithLook } from './duplicateWithLook';

interface ManageBotProps {
  bot: Bot;
  onHidden: () => void;
}

export function ManageBot({ bot, onHidden }: ManageBotProps) {
  const { t } = useI18n();
  const { engine, callbacks } = useWorkspace();
  const { running, run, error } = useAction();
  const duplicate = async () => {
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

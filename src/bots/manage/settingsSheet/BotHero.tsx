/*
 * Shows the head of a bot's settings: a large avatar with an edit button, the name and, if there
 * is one, the description. The bot's id is the key of the name, so any state held there starts
 * afresh when another bot is shown.
 */
import { Pencil } from 'lucide-react';
import type { Bot } from '../../../engine/records/types';
import { useI18n } from '../../../i18n/I18nProvider';
import { IconButton } from '../../../shell/kit/IconButton';
import { BotAvatar } from '../../avatar/BotAvatar';
import { BotName } from '../name/BotName';

export function BotHero({ bot, onEditLook }: { bot: Bot; onEditLook: () => void }) {
  const { t } = useI18n();
  return (
    <div className="r18-bot-hero" data-r18-bot-hero={bot.id}>
      <div className="r18-bot-hero__face">
        <BotAvatar bot={bot} size={112} />
        <IconButton
          label={t('Изменить облик')}
          variant="secondary"
          data-r18-edit-look=""
          onClick={onEditLook}
        >
          <Pencil aria-hidden="true" />
        </IconButton>
      </div>
      <BotName key={bot.id} bot={bot} />
      {bot.description && <p>{bot.description}</p>}
    </div>
  );
}

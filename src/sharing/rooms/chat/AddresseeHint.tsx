/*
 * Tells the writer of a room message who will react to the current draft. The draft is parsed for
 * mentions first: one that addresses people and wakes no bot gets a fixed notice. Otherwise the
 * answering bots decide between no hint, a line with their names, and a button that begins a
 * mention through `onAsk`.
 */
import type { Room } from '../../../engine/records/roomTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { parseRoomMentions } from '../mentions';
import { findAnsweringBots } from './findAnsweringBots';
import './AddresseeHint.css';

interface AddresseeHintProps {
  room: Room;
  draft: string;
  /** Inserts the beginning of a mention before the draft. */
  onAsk: (mention: string) => void;
}

/** Shows above the text field which bots will answer the draft, or offers to ask one. */
export function AddresseeHint({ room, draft, onAsk }: AddresseeHintProps) {
  const { t } = useI18n();
  const { people, wakesBot } = parseRoomMentions(draft, room);
  if (people.length > 0 && !wakesBot) {
    return (
      <p role="status" data-r20a-people-only="">
        {t('r20a.people_only_hint')}
      </p>
    );
  }
  const answeringBots = findAnsweringBots(room, draft);
  // No list at all hides the hint, while an empty list goes on to the offer below.
  if (!answeringBots) return null;
  if (answeringBots.length > 0) {
    return (
      <p role="status">{t('Вы спрашиваете: {value0}.', { value0: answeringBots.join(', ') })}</p>
    );
  }
  const [bot, ...others] = room.bots;
  // A lone bot is offered by its handle. With no bot or several, this is undefined and the button
  // inserts a bare `@`.
  const onlyBot = others.length === 0 ? bot?.handle : undefined;
  return (
    <p>
      {t('Это прочтут люди.')}
      <Button size="sm" variant="ghost" onClick={() => onAsk(onlyBot ? `${onlyBot} ` : '@')}>
        {onlyBot ? t('Спросить {value0}', { value0: onlyBot }) : t('Спросить бота')}
      </Button>
    </p>
  );
}

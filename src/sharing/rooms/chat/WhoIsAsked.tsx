/*
 * Tells the user, while a message is being typed, who will react to it. The checks run from the
 * most specific hint to the most general one: people mentioned but no bot woken, nothing to say,
 * bots that will answer, and last a message for people with a button that starts a mention through
 * onAsk.
 */
import type { Room } from '../../../engine/records/roomTypes';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { parseRoomMentions } from '../mentions';
import { findAsked } from './findAsked';
import './WhoIsAsked.css';

interface WhoIsAskedProps {
  room: Room;
  draft: string;
  /** Puts the beginning of a mention before the draft. */
  onAsk: (mention: string) => void;
}

/** Says above the field whether a bot will answer, and how to ask one. */
export function WhoIsAsked({ room, draft, onAsk }: WhoIsAskedProps) {
  const { t } = useI18n();
  const { people, wakesBot } = parseRoomMentions(draft, room);
  // Comes before findAsked, which returns null in a room without bots and would then hide this
  // hint.
  if (people.length > 0 && !wakesBot) {
    return (
      <p role="status" data-r20a-people-only="">
        {t('r20a.people_only_hint')}
      </p>
    );
  }
  const asked = findAsked(room, draft);
  if (!asked) return null;
  if (asked.length > 0) {
    return <p role="status">{t('Вы спрашиваете: {value0}.', { value0: asked.join(', ') })}</p>;
  }
  const [bot, ...others] = room.bots;
  const only = others.length === 0 ? bot?.handle : undefined;
  return (
    <p>
      {t('Это прочтут люди.')}
      <Button size="sm" variant="ghost" onClick={() => onAsk(only ? `${only} ` : '@')}>
        {only ? t('Спросить {value0}', { value0: only }) : t('Спросить бота')}
      </Button>
    </p>
  );
}

import { CircleCheck } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import { Button } from '../../../shell/kit/Button';
import { ShareActions } from '../../ShareActions';
import { useShareableLink } from '../../shareableLink';
import { openRoom } from '../roomsStore';
import { RoomLink } from './RoomLink';
import './dialogs.css';

interface RoomShareResultProps {
  url: string;
  title: string;
  /** Set if the room is not open yet. The dialog then has a button that opens it. */
  roomId?: string | null;
  copied: boolean;
  onClose: () => void;
}

/** The new invite link of a room, with buttons to share it. */
export function RoomShareResult({
  url: originalUrl,
  title,
  roomId,
  copied,
  onClose,
}: RoomShareResultProps) {
  const { t } = useI18n();
  const url = useShareableLink(originalUrl);
  const enter = (id: string) => {
    onClose();
    openRoom(id);
  };
  return (
    <div className="r20a-form" data-r20a-share-result="">
      <p className="r20a-opened" role="status">
        <CircleCheck aria-hidden="true" />
        {t(copied ? 'r20a.opened' : 'r20a.opened_nocopy')}
      </p>
      {url && <RoomLink url={url} />}
      {url && <p className="r20a-note">{t('r20a.send_link')}</p>}
      <ShareActions url={url} roomName={title} testId="room" />
      {roomId && (
        <Button variant="primary" data-r20a-open-room="" onClick={() => enter(roomId)}>
          {t('r20a.open_room')}
        </Button>
      )}
    </div>
  );
}

import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { ShareActions } from '../ShareActions';
import { useShareableLink } from '../shareableLink';
import { RoomLink } from './dialogs/RoomLink';
import './dialogs/dialogs.css';

interface InviteMailNotSentProps {
  /** An invite link for one person. */
  link: string;
  roomName: string;
  onBack: () => void;
}

/** Shown if an invite by e-mail could not be sent. The user can pass on the link instead. */
export function InviteMailNotSent({ link, roomName, onBack }: InviteMailNotSentProps) {
  const { t } = useI18n();
  return (
    <div className="r20a-payer" data-r20a-unsent="">
      <p role="status">{t('Письмо не отправлено. Передайте личную ссылку сами:')}</p>
      <RoomLink url={useShareableLink(link)} />
      <ShareActions url={link} roomName={roomName} testId="letter" />
      <div className="r20a-payer__foot">
        <Button variant="ghost" onClick={onBack}>
          {t('r20a.back')}
        </Button>
      </div>
    </div>
  );
}

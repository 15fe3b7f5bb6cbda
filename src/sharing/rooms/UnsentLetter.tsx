import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { useLinkForOthers } from '../linkForOthers';
import { ShareActions } from '../ShareActions';
import { RoomLink } from './dialogs/RoomLink';
import './dialogs/dialogs.css';

interface UnsentLetterProps {
  /** Lets one person in. */
  link: string;
  roomName: string;
  onBack: () => void;
}

/** Somebody was invited by e-mail, and the engine could send no letter that would help them. */
export function UnsentLetter({ link, roomName, onBack }: UnsentLetterProps) {
  const { t } = useI18n();
  return (
    <div className="r20a-payer" data-r20a-unsent="">
      <p role="status">{t('Письмо не отправлено. Передайте личную ссылку сами:')}</p>
      <RoomLink url={useLinkForOthers(link)} />
      <ShareActions url={link} roomName={roomName} testId="letter" />
      <div className="r20a-payer__foot">
        <Button variant="ghost" onClick={onBack}>
          {t('r20a.back')}
        </Button>
      </div>
    </div>
  );
}

import { useState } from 'react';
import type { DirectoryEntry, RoomPayer, RoomPerson } from '../../engine/records/roomTypes';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { RadioGroup } from '../../shell/kit/RadioGroup';
import { useJustChanged } from '../../shell/kit/useJustChanged';
import { getHandle } from './roomCandidates';
import { needsOwnerConsent } from './roomRules';
import './RoomPeoplePicker.css';

interface PayerStepProps {
  bot: DirectoryEntry;
  /** Who can pay. The first one is selected by default. */
  payers: RoomPayer[];
  /** The person who pays for the room. */
  host: RoomPerson | undefined;
  /** The host has to agree before the room pays for this bot. */
  needsHostConsent: boolean;
  isBusy: boolean;
  onBack: () => void;
  onChoose: (payer: RoomPayer) => void;
}

/** Asks who pays for a bot before it is added to the room. */
export function PayerStep({
  bot,
  payers,
  host,
  needsHostConsent,
  isBusy,
  onBack,
  onChoose,
}: PayerStepProps) {
  const { t } = useI18n();
  const [payer, setPayer] = useState(payers[0] ?? 'room');
  // The buttons appear where the user has just clicked the bot. A second click must not choose a
  // payer by accident.
  const isNew = useJustChanged(true, false);
  const name = bot.ownerName ?? '—';
  const owner = bot.ownerIsMe
    ? { label: t('r20a.pay_mine'), note: t('r20a.pay_mine_sub') }
    : { label: t('r20a.pay_owner', { name }), note: t('r20a.pay_owner_sub', { name }) };
  return (
    <div className="r20a-payer" data-r20a-payer="" data-new={isNew}>
      <h3 id="r20a-payer-title">
        {t('r20a.who_pays')} <span>{getHandle(bot)}</span>
      </h3>
      <RadioGroup
        isList
        name="r20a-pay"
        labelledBy="r20a-payer-title"
        value={payer}
        options={[
          { id: 'room', label: t('r20a.pay_room'), note: t('r20a.pay_room_sub') },
          { id: 'bot_owner', ...owner },
        ].filter(({ id }) => payers.includes(id as RoomPayer))}
        onChoose={(id) => setPayer(id as RoomPayer)}
      />
      {host && payers.includes('room') && (
        <p>
          {host.isMe
            ? t('За комнату платите вы.')
            : t(
                needsHostConsent
                  ? 'За комнату платит {value0}, и сначала нужно согласие. До него платите вы.'
                  : 'За комнату платит {value0}.',
                { value0: host.name },
              )}
        </p>
      )}
      <div className="r20a-payer__foot">
        <Button variant="ghost" onClick={onBack}>
          {t('r20a.back')}
        </Button>
        <Button variant="primary" disabled={isBusy} onClick={() => onChoose(payer)}>
          {needsOwnerConsent(bot, payer) ? t('r20a.ask_consent', { name }) : t('r20a.add')}
        </Button>
      </div>
    </div>
  );
}

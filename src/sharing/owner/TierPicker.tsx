import {
  BriefcaseBusiness,
  House,
  type LucideIcon,
  Store,
  UserRound,
  UsersRound,
} from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { ChosenMark } from '../../shell/kit/ChosenMark';
import { Row } from '../../shell/kit/Row';
import { friendPreset, type SharePreset, sharePresets } from '../presets';

const icons: Record<SharePreset['id'], LucideIcon> = {
  friend: UserRound,
  family_full: House,
  team_office: UsersRound,
  client_scoped: BriefcaseBusiness,
  public_sealed: Store,
};

interface TierPickerProps {
  tier: SharePreset['id'] | undefined;
  /** What a choice gives away. */
  describe: (preset: SharePreset) => string;
  onPick: (preset: SharePreset) => void;
}

/** For whom the bot is. A friend is what most people have in mind, and stands before the tiers. */
export function TierPicker({ tier, describe, onPick }: TierPickerProps) {
  const { t } = useI18n();
  const rowOf = (preset: SharePreset) => {
    const { id, title, body, hint } = preset;
    const Icon = icons[id];
    const isOn = id === tier;
    const isTier = preset !== friendPreset;
    const state = isTier ? { role: 'radio', 'aria-checked': isOn } : { 'aria-pressed': isOn };
    return (
      <Row
        key={id}
        className={isOn ? 'r19-tier is-on' : 'r19-tier'}
        data-r19-tier={isTier ? id : undefined}
        isLong
        mark={<Icon aria-hidden="true" />}
        title={<strong>{t(title)}</strong>}
        note={
          <>
            {t(body)}
            <span className="r19-tier__given">{describe(preset)}</span>
          </>
        }
        facts={hint && <em data-r19-sealed-hint="">{t(hint)}</em>}
        end={<ChosenMark isOn={isOn} />}
        // No arrow chooses here: each choice sets the whole sheet anew.
        press={{ ...state, onClick: () => onPick(preset) }}
      />
    );
  };
  return (
    <div className="share-tiers">
      <div className="rows">{rowOf(friendPreset)}</div>
      <div
        className="rows"
        role="radiogroup"
        aria-label={t('Кому вы даёте бота')}
        data-r19-tiers=""
      >
        {sharePresets.map(rowOf)}
      </div>
    </div>
  );
}

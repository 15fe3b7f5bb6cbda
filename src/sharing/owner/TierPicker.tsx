/*
 * Shows the sharing presets as a group of radio rows and reports the clicked one. It holds no
 * state: the parent passes the id of the current tier, and a click hands back the whole preset
 * object, so the parent can apply its defaults.
 */
import { BriefcaseBusiness, House, type LucideIcon, Store, UsersRound } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Row } from '../../shell/kit/Row';
import { SelectedCheck } from '../../shell/kit/SelectedCheck';
import { type SharePreset, sharePresets } from '../sharePresets';

/**
 * Looked up by preset id while the rows are drawn. An id without an entry would give an undefined
 * component, which React cannot render.
 */
const icons: Record<SharePreset['id'], LucideIcon> = {
  family_full: House,
  team_office: UsersRound,
  client_scoped: BriefcaseBusiness,
  public_sealed: Store,
};

interface TierPickerProps {
  tier: SharePreset['id'] | undefined;
  onPick: (preset: SharePreset) => void;
}

/** Selects the kind of guests that the bot is shared with. */
export function TierPicker({ tier, onPick }: TierPickerProps) {
  const { t } = useI18n();
  return (
    <div className="rows" role="radiogroup" aria-label={t('Кому вы даёте бота')} data-r19-tiers="">
      {sharePresets.map((preset) => {
        const { id, title, body, hint } = preset;
        const Icon = icons[id];
        // With tier 'team_office' only that row is checked. While tier is undefined no row is.
        const isOn = id === tier;
        return (
          <Row
            key={id}
            className={isOn ? 'r19-tier is-on' : 'r19-tier'}
            data-r19-tier={id}
            isMultiline
            mark={<Icon aria-hidden="true" />}
            title={<strong>{t(title)}</strong>}
            note={t(body)}
            facts={hint && <em data-r19-sealed-hint="">{t(hint)}</em>}
            end={<SelectedCheck isOn={isOn} />}
            // Arrow keys do not select here, because each selection resets the whole form.
            press={{ role: 'radio', 'aria-checked': isOn, onClick: () => onPick(preset) }}
          />
        );
      })}
    </div>
  );
}

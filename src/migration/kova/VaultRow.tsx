import { useI18n } from '../../i18n/I18nProvider';
import { SelectBox } from '../../shell/kit/SelectBox';
import { Chip, type ChipLook } from '../hub/Chip';
import type { CreatedBot } from '../service/types';
import type { VaultItem, VaultTransferLogin, VaultTransferSecret } from './vaultRecords';
import { isTargetOlder, type VaultBadge, vaultItemBadge } from './vaultSelection';

const badges: Record<VaultBadge, [text: string, look: ChipLook]> = {
  new: ['vault87.badge_new', 'ok'],
  newer_in_kova: ['vault87.badge_newer', 'newer'],
  already: ['vault87.badge_already', 'muted'],
  pick_bot: ['vault87.badge_pick', 'pick'],
};

interface VaultRowProps {
  item: VaultTransferLogin | VaultTransferSecret;
  isChosen: boolean;
  /** The bots that receive the item if none of the imported bots has used it. */
  fallback: 'all' | string[] | undefined;
  tolvaBots: CreatedBot[];
  onToggle: () => void;
  onFallback: (bots: 'all' | string[] | null) => void;
}

/** A login or a secret. Its value is never shown. */
export function VaultRow(props: VaultRowProps) {
  const { item, isChosen, fallback, tolvaBots, onToggle, onFallback } = props;
  const { t } = useI18n();
  const badge = vaultItemBadge(item);
  const isLogin = 'site' in item;
  const isOlder = isTargetOlder(item);

  const formatBotNames = ({ mapped_tolva_bots: ids }: VaultItem): string | number => {
    if (ids === 'all') return t('vault87.bots_all');
    if (ids.length === 0) return t('vault87.bots_none');
    const names = tolvaBots.filter(({ id }) => ids.includes(id)).map(({ name }) => name);
    return names.join(', ') || ids.length;
  };

  return (
    <li className="seq87-row" data-seq87-row={item.id} data-seq87-badge={badge}>
      <label>
        <input type="checkbox" checked={isChosen} onChange={onToggle} />
        <span>
          <strong>{isLogin ? item.site : item.name}</strong>
          {isLogin && ` · ${item.username || t('vault87.no_username')}`}
          <small className="seq82-muted">
            {t('vault87.bots_label', { value0: formatBotNames(item) })}
          </small>
          {isOlder && <small className="seq82-muted">{t('vault87.overwrite_note')}</small>}
          {(badge === 'pick_bot' || item.unmapped_source_bots_count > 0) && (
            <small className="seq82-muted">{t('vault87.unmapped_note')}</small>
          )}
        </span>
        <span className="seq87-row__chips">
          {isLogin && item.has_totp && <Chip>{t('vault87.badge_2fa')}</Chip>}
          <Chip look={badges[badge][1]}>{t(badges[badge][0])}</Chip>
          {isOlder && badge !== 'newer_in_kova' && (
            <Chip look="newer">{t('vault87.badge_newer')}</Chip>
          )}
        </span>
      </label>
      {badge === 'pick_bot' && isChosen && (
        <label className="seq87-row__access">
          {t('vault87.fallback_label')}
          <SelectBox
            value={fallback === 'all' ? 'all' : (fallback?.[0] ?? '')}
            onChange={({ target: { value } }) =>
              onFallback(value === 'all' ? 'all' : value ? [value] : null)
            }
          >
            <option value="">{t('vault87.fallback_later')}</option>
            <option value="all">{t('vault87.fallback_all')}</option>
            {tolvaBots.map(({ id, name }) => (
              <option key={id} value={id}>
                {name}
              </option>
            ))}
          </SelectBox>
        </label>
      )}
    </li>
  );
}

import { LoaderCircle } from 'lucide-react';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Chip } from '../hub/Chip';
import type { CreatedBot } from '../service/types';
import type { VaultTransfer } from './useVaultTransfer';
import { VaultRow } from './VaultRow';
import {
  VAULT_PROVIDER_LABELS,
  type VaultTransferPreview,
  type VaultTransferProvider,
} from './vaultRecords';
import {
  VAULT_PRESETS,
  vaultEmptyState,
  vaultNeededCount,
  vaultOverwriteCount,
  vaultPresetSelection,
  vaultSelectionSize,
} from './vaultSelection';

const toggleId = <Id,>(ids: ReadonlySet<Id>, id: Id): Set<Id> => {
  const next = new Set(ids);
  if (!next.delete(id)) next.add(id);
  return next;
};

interface VaultPreviewProps {
  transfer: VaultTransfer;
  preview: VaultTransferPreview;
  isBusy: boolean;
  tolvaBots: CreatedBot[];
}

/** Lists the Vault items that can be transferred, with a switch for each. */
export function VaultPreview({ transfer, preview, isBusy, tolvaBots }: VaultPreviewProps) {
  const { t } = useI18n();
  const { selection, setSelection, discover } = transfer;
  const { logins, secrets, providers, summary, ambiguous } = preview;
  const size = vaultSelectionSize(selection);
  const overwritten = vaultOverwriteCount(preview, selection);
  const ambiguousNote = t('vault87.ambiguous_note', { value0: ambiguous });
  const empty = vaultEmptyState(preview);
  if (empty || !preview.vault_found) {
    return (
      <>
        {empty === 'ambiguous' ? (
          <p role="alert">{ambiguousNote}</p>
        ) : (
          <p role="status">{t('vault87.nothing_found')}</p>
        )}
        <Button className="r20a-btn" onClick={discover}>
          {t('vault87.again')}
        </Button>
      </>
    );
  }
  const groups = [
    { kind: 'logins', items: logins },
    { kind: 'secrets', items: secrets },
  ] as const;

  return (
    <>
      <p>
        {t('vault87.summary', {
          value0: summary.total_logins || logins.length,
          value1: summary.total_secrets || secrets.length,
          value2: summary.needed_logins + summary.needed_secrets,
        })}
      </p>
      {summary.skipped_member_secrets_count > 0 && (
        <p>{t('vault87.member_note', { value0: summary.skipped_member_secrets_count })}</p>
      )}
      {ambiguous > 0 && <p role="note">{ambiguousNote}</p>}
      <div className="seq87-tools">
        {VAULT_PRESETS.map((preset) => (
          <Button
            key={preset}
            className="r20a-btn r20a-btn--sm"
            size="sm"
            disabled={isBusy}
            data-seq87-preset={preset}
            onClick={() => setSelection(vaultPresetSelection(preview, preset, selection))}
          >
            {t(`vault87.preset_${preset}`, { value0: vaultNeededCount(preview) })}
          </Button>
        ))}
      </div>
      {groups.map(({ kind, items }) => (
        <fieldset key={kind} disabled={isBusy}>
          <legend>
            {t(`vault87.${kind}_title`)} · {items.length}
          </legend>
          {items.length === 0 && <p>{t('vault87.empty_section')}</p>}
          <ul className="rows">
            {items.map((item) => (
              <VaultRow
                key={item.id}
                item={item}
                isChosen={selection[kind].has(item.id)}
                fallback={selection.fallback[item.id]}
                tolvaBots={tolvaBots}
                onToggle={() =>
                  setSelection({ ...selection, [kind]: toggleId(selection[kind], item.id) })
                }
                onFallback={(bots) => {
                  const { [item.id]: _, ...others } = selection.fallback;
                  const fallback = bots ? { ...others, [item.id]: bots } : others;
                  setSelection({ ...selection, fallback });
                }}
              />
            ))}
          </ul>
        </fieldset>
      ))}
      <fieldset disabled={isBusy}>
        <legend>{t('vault87.providers_title')}</legend>
        {providers.length === 0 && <p>{t('vault87.provider_none')}</p>}
        <ul className="rows">
          {providers.map((one) => (
            <ProviderRow
              key={one.provider}
              one={one}
              isChosen={selection.providers.has(one.provider)}
              onToggle={() =>
                setSelection({
                  ...selection,
                  providers: toggleId(selection.providers, one.provider),
                })
              }
            />
          ))}
        </ul>
      </fieldset>
      <div className="seq87-tools">
        <Button
          className="r20a-btn r20a-btn--go"
          variant="primary"
          disabled={isBusy || size === 0}
          data-seq87-transfer={size}
          onClick={transfer.transfer}
        >
          {isBusy && <LoaderCircle aria-hidden="true" className="seq82-spin" />}
          {t('vault87.transfer_button', { value0: size })}
        </Button>
        {isBusy && (
          <small role="status" className="seq82-muted">
            {t('vault87.transferring')}
          </small>
        )}
        {!isBusy && overwritten > 0 && (
          <small className="seq82-muted">
            {t('vault87.overwrite_total', { value0: overwritten })}
          </small>
        )}
        {!isBusy && size === 0 && (
          <small className="seq82-muted">{t('vault87.transfer_hint')}</small>
        )}
      </div>
    </>
  );
}

interface ProviderRowProps {
  one: VaultTransferProvider;
  isChosen: boolean;
  onToggle: () => void;
}

function ProviderRow({ one, isChosen, onToggle }: ProviderRowProps) {
  const { t } = useI18n();
  const { provider, already_connected_in_target: isConnected, server_host: host } = one;
  const needsBots = !isConnected && one.needs_bot_selection;
  return (
    <li className="seq87-row">
      <label>
        <input
          type="checkbox"
          checked={!isConnected && isChosen}
          disabled={isConnected}
          onChange={onToggle}
        />
        <span>
          {t('vault87.provider_transfer', { value0: VAULT_PROVIDER_LABELS[provider] })}
          {host && (
            <small className="seq82-muted">{t('vault87.provider_server', { value0: host })}</small>
          )}
          {isConnected && <small className="seq82-muted">{t('vault87.provider_already')}</small>}
          {needsBots && <small className="seq82-muted">{t('vault87.provider_pick')}</small>}
        </span>
        {needsBots && <Chip look="pick">{t('vault87.badge_pick')}</Chip>}
      </label>
    </li>
  );
}

/*
 * Lays out the current account, model, effort and backups as rows, and reports clicks to the
 * parent, which owns the view, the saving state and the error. Nothing is saved here. A shared bot
 * changes the layout: the account row is locked, the effort and backup parts are left out, and a
 * meter for the shared limit appears.
 */
import { Cpu, Layers, Lock, Share, UserRound } from 'lucide-react';
import { useId } from 'react';
import type { ProviderInstance } from '../../engine/records/providerTypes';
import { shareableInstances } from '../../engine/records/shareableInstances';
import type { Bot, ModelSelection } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { canShare } from '../../sharing/shareBot';
import { type SharedBotRecord, sponsorProviderText } from '../../sharing/sharedBots';
import { FormError } from '../../shell/kit/FormError';
import { SettingsGroup } from '../../shell/kit/SettingsGroup';
import { SettingsRow } from '../../shell/kit/SettingsRow';
import { Screen } from '../../shell/screens/Screen';
import { providerAccountLabel } from '../accounts';
import { LevelChoice } from '../chooser/LevelChoice';
import { modelLevelChoice } from '../instances';
import { modelSelectionLabel } from '../selection';
import { sponsoredModelLabel } from './pillTexts';

interface SheetOverviewProps {
  bot: Bot;
  instances: ProviderInstance[];
  /**
   * Null means that no model is selected; the rows then show placeholder texts and there is no
   * effort section.
   */
  selection: ModelSelection | null;
  shared: SharedBotRecord | null;
  saving: string | null;
  error: string | null;
  onOpen: (view: 'account' | 'model') => void;
  onChoose: (selection: ModelSelection, saving: string) => void;
  /**
   * The backup row needs this handler and is hidden without it.
   */
  onEditAll?: () => void;
  onShare: () => void;
}

/** The first view of the sheet, with a row for each setting. */
export function SheetOverview({
  bot,
  instances,
  selection,
  shared,
  saving,
  error,
  onOpen,
  onChoose,
  onEditAll,
  onShare,
}: SheetOverviewProps) {
  const { t } = useI18n();
  // Ties the heading to the level choice as its accessible name; useId keeps the id unique on the
  // page.
  const effortId = useId();
  // Undefined without a selection, and also when the selected account is no longer in the list.
  const account = instances.find(({ instanceId }) => instanceId === selection?.instanceId);
  // Three cases: a known account gets a label made with the list of shareable accounts, an unknown
  // one such as 'gone' shows its bare id, and no selection shows the text for none. The full
  // display name remains available as a tooltip.
  const accountText = account
    ? providerAccountLabel(account, shareableInstances(instances))
    : (selection?.instanceId ?? t('mv4.none'));
  // Shown only if the bot is not shared, as the row otherwise takes its label from the sponsor's
  // record.
  const ownModel = selection ? modelSelectionLabel(instances, selection) : t('Модель не выбрана');
  // The levels depend on the account and the model together, so an unknown account hides the
  // section. A model without efforts, such as 'mini' in the tests, has the kind 'none' and hides
  // it too. As this is a constant, the check also narrows account and selection for the level
  // choice below.
  const hasLevels =
    !shared && account && selection && modelLevelChoice(account, selection.model).kind !== 'none';
  return (
    <>
      <SettingsGroup>
        {shared ? (
          <SettingsRow
            icon={<Lock />}
            label={t('iux.provider')}
            value={sponsorProviderText(shared)}
            sub={t('iux.provider_locked')}
          />
        ) : (
          <SettingsRow
            icon={<UserRound />}
            label={t('account88p1.row')}
            value={<span title={account?.displayName}>{accountText}</span>}
            onClick={() => onOpen('account')}
          />
        )}
        <SettingsRow
          icon={<Cpu />}
          label={t('Модель')}
          value={shared ? sponsoredModelLabel(shared) : ownModel}
          onClick={() => onOpen('model')}
        />
      </SettingsGroup>
      {hasLevels && (
        <section className="model-sheet__levels">
          <h3 id={effortId}>{t('Усилие')}</h3>
          <LevelChoice
            labelledBy={effortId}
            instance={account}
            current={selection}
            saving={saving}
            onChoose={onChoose}
          />
        </section>
      )}
      {error && <FormError>{error}</FormError>}
      {shared && <Screen name="SharedLimitMeter" as="background" props={{ bot, place: 'menu' }} />}
      <SettingsGroup>
        {!shared && onEditAll && (
          <SettingsRow
            icon={<Layers />}
            label={t('Резервы (1–5)')}
            value={t('{value0} из 5', { value0: bot.fallback.length })}
            onClick={onEditAll}
          />
        )}
        {canShare(bot) && (
          <SettingsRow
            icon={<Share />}
            label={t('Поделиться ботом · r19j')}
            sub={t('Код приглашения · r19j')}
            onClick={onShare}
          />
        )}
      </SettingsGroup>
    </>
  );
}

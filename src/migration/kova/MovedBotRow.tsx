import type { ArchiveCounts } from '../../engine/migration/ledger';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { Row } from '../../shell/kit/Row';
import { Chip } from '../hub/Chip';
import { MigrationSyncButton } from '../hub/MigrationSyncButton';
import { applyCutoverResult, type CutoverOverride, centreBotStatus } from './cutover';
import type { KovaBot } from './kovaRecords';
import { ShadowCutoverPanel } from './ShadowCutoverPanel';

interface MovedBotRowProps {
  bot: KovaBot;
  override: CutoverOverride | undefined;
  isOpen: boolean;
  onToggle: () => void;
  onStage: (change: CutoverOverride) => void;
  onSync: () => Promise<ArchiveCounts>;
}

/** A bot that was imported from Kova, with the panel that moves its schedules to Tolva. */
export function MovedBotRow({
  bot,
  override,
  isOpen,
  onToggle,
  onStage,
  onSync,
}: MovedBotRowProps) {
  const { t } = useI18n();
  const { kind, schedules } = centreBotStatus(bot, override);
  return (
    <Row
      as="li"
      isMultiline
      title={<strong>{bot.name}</strong>}
      note={[bot.title, bot.section].filter(Boolean).join(' · ')}
      data-seq86-status={kind}
      actions={
        <Chip look={kind === 'paused' ? 'plain' : 'ok'}>
          {t(`mig86.st_${kind}`, { value0: schedules })}
        </Chip>
      }
    >
      <div className="seq86-row__tools">
        <MigrationSyncButton onSync={onSync} label={t('mig86.sync_one')} hint="" />
        <Button aria-expanded={isOpen} onClick={onToggle}>
          {t(isOpen ? 'mig86.close' : 'mig86.open')}
        </Button>
      </div>
      {isOpen && (
        <ShadowCutoverPanel
          botId={bot.already_imported_bot_id ?? ''}
          botName={bot.name}
          sourceBotId={bot.id}
          shadow={applyCutoverResult(bot, override)}
          pausedCount={bot.routines_count}
          onStage={onStage}
        />
      )}
    </Row>
  );
}

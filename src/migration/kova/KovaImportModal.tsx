/*
 * Draws the import window around the state that `useKovaImport` holds. The value of `step` picks
 * both the body and the footer: the selector hands a snapshot to `preview`, the review shows the
 * resulting document, and the report shows what was applied. Because the hook outlives the single
 * steps, going back can restore the earlier selection from its snapshot. The window itself keeps
 * no state and only derives button labels and locks from the hook.
 */
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { ModalLayer } from '../../shell/kit/ModalLayer';
import { ProgressBar } from '../../shell/kit/ProgressBar';
import { MigrationCoverageStrip } from '../hub/CoverageStrip';
import { isCompleteExport } from '../hub/coverageDisplay';
import { HubStep } from '../hub/HubStep';
import { PassportCardList } from '../hub/PassportCards';
import { RedactionBanner } from '../hub/RedactionBanner';
import { KovaImportReport } from './KovaImportReport';
import { KovaLocalSelector } from './KovaLocalSelector';
import { SwitchRow } from './SwitchRow';
import { type KovaImport, useKovaImport } from './useKovaImport';
import '../hub/MigrationHubModal.css';

interface KovaImportModalProps {
  onBack: () => void;
  onClose: () => void;
  /** Called after bots have been imported or updated. */
  onImported: () => void;
}

/**
 * Reads everything from the import state, so a new preview replaces the shown cards at once. The
 * memory switch is locked during any running action because changing it requests another preview.
 */
function ReviewStep({ move: kovaImport }: { move: KovaImport }) {
  const { t } = useI18n();
  const { document, snapshot, on, setOn, running } = kovaImport;
  // Both values start out as possibly null; nothing can be reviewed until a selection and its
  // preview exist.
  if (!document || !snapshot) return null;
  return (
    <>
      <RedactionBanner report={document.redaction_report} isComplete={isCompleteExport(document)} />
      <h2>
        {t('mig.kv_review_title')} · {t('mig.agents_found', { value0: document.agents.length })}
      </h2>
      <MigrationCoverageStrip doc={document} />
      <div className="rows">
        <SwitchRow
          label={t('mig.kv_team_memory')}
          note={t('mig.kv_team_memory_sub')}
          isOn={snapshot.includeTeamMemory}
          disabled={running !== null}
          onChange={kovaImport.setTeamMemory}
        />
      </div>
      <PassportCardList agents={document.agents} on={on} setOn={setOn} />
    </>
  );
}

/**
 * The window that imports bots from Kova, the predecessor of Tolva, if it is installed on this
 * computer. Its steps are selection, review and result.
 */
export function KovaImportModal({ onBack, onClose, onImported }: KovaImportModalProps) {
  const { t } = useI18n();
  const kovaImport = useKovaImport(onImported);
  const { step, document, running, error, applied, remaining } = kovaImport;
  // True during any action and used to lock navigation and the import button. `isMoving` is
  // narrower and covers the import alone, which is what the progress bar and the lock on closing
  // depend on.
  const isBusy = running !== null;
  const isMoving = running === 'move';
  // Only bots that are not finished yet, so the import button also serves as the retry button.
  const names = remaining.map(({ name }) => name);

  const renderBackButton = (onClick: () => void) => (
    <Button variant="ghost" disabled={isBusy} onClick={onClick}>
      {t('mig.back')}
    </Button>
  );
  // Used in the review as the main action and in the result as a secondary one for the bots that
  // are left. With three or more names the label shows their number, as in "Move: 3"; with one or
  // two it lists them, as in "Move: Ben". Progress is the share of finished agents, so 1 of 3
  // gives a third. A move of a single bot gets no value, since it could only jump from nothing to
  // done.
  const renderImportButton = (variant: 'primary' | 'secondary') => (
    <>
      {isMoving && (
        <ProgressBar
          label={t('mig.kv_importing')}
          value={
            remaining.length + applied.length > 1
              ? applied.length / (document?.agents.length ?? 1)
              : undefined
          }
        />
      )}
      <Button
        variant={variant}
        className="seq82-hub__go"
        disabled={isBusy || remaining.length === 0}
        onClick={kovaImport.importBots}
      >
        {isMoving
          ? t('mig.kv_importing')
          : t('mig.kv_do_import', { value0: names.length > 2 ? names.length : names.join(', ') })}
      </Button>
    </>
  );
  // The keys have to match the values of `step`, which is used as the index. The back button
  // leaves the window's flow in the first step, but in the review it only returns to the
  // selection. The last step has no way back.
  const footers = {
    select: renderBackButton(onBack),
    review: (
      <>
        {renderBackButton(kovaImport.back)}
        {renderImportButton('primary')}
      </>
    ),
    done: (
      <>
        {remaining.length > 0 && renderImportButton('secondary')}
        <Button variant="primary" disabled={isMoving} onClick={onClose}>
          {t('mig.finish')}
        </Button>
      </>
    ),
  };

  // The layer counts as busy only during a move, not during a preview. The back action in the step
  // heading has no disabled state here, so its handler ignores clicks while something runs. The
  // error sits below whichever step is shown, and its text is its key, so a different message
  // mounts a new element.
  return (
    <ModalLayer
      title={t('mig.kv_title')}
      onClose={onClose}
      wide
      testId="seq82-migration-hub"
      isBusy={isMoving}
      footer={footers[step]}
    >
      <div className="seq82-hub seq84-hub" data-seq84-step={step}>
        {step === 'select' && (
          <HubStep key="select" number={2}>
            <KovaLocalSelector
              initial={kovaImport.snapshot}
              busy={isBusy}
              onNext={kovaImport.preview}
            />
          </HubStep>
        )}
        {step === 'review' && (
          <HubStep key="review" number={3} onBack={() => void (isBusy || kovaImport.back())}>
            <ReviewStep move={kovaImport} />
          </HubStep>
        )}
        {step === 'done' && document && (
          <HubStep key="done">
            <KovaImportReport kovaImport={kovaImport} document={document} />
          </HubStep>
        )}
        {error && <FormError key={error}>{error}</FormError>}
      </div>
    </ModalLayer>
  );
}

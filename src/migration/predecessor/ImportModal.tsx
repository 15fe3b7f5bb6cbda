import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { ModalLayer } from '../../shell/kit/ModalLayer';
import { ProgressBar } from '../../shell/kit/ProgressBar';
import { MigrationCoverageStrip } from '../hub/CoverageStrip';
import { comesWhole } from '../hub/coverageDisplay';
import { HubStep } from '../hub/HubStep';
import { PassportCardList } from '../hub/PassportCards';
import { RedactionBanner } from '../hub/RedactionBanner';
import { MoveReport } from './MoveReport';
import { KovaLocalSelector } from './Selector';
import { SwitchRow } from './SwitchRow';
import { type Move, useMove } from './useMove';
import '../hub/Hub.css';

interface KovaImportModalProps {
  onBack: () => void;
  onClose: () => void;
  /** Bots have come, or have got more. */
  onImported: () => void;
}

function ReviewStep({ move }: { move: Move }) {
  const { t } = useI18n();
  const { document, snapshot, on, setOn, running } = move;
  if (!document || !snapshot) return null;
  return (
    <>
      <RedactionBanner report={document.redaction_report} isWhole={comesWhole(document)} />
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
          onChange={move.setTeamMemory}
        />
      </div>
      <PassportCardList agents={document.agents} on={on} setOn={setOn} />
    </>
  );
}

/** Moves bots from the Kova on this computer: which, what of them, and what comes next. */
export function KovaImportModal({ onBack, onClose, onImported }: KovaImportModalProps) {
  const { t } = useI18n();
  const move = useMove(onImported);
  const { step, document, running, error, applied, left } = move;
  const isBusy = running !== null;
  const isMoving = running === 'move';
  const names = left.map(({ name }) => name);

  const back = (onClick: () => void) => (
    <Button variant="ghost" disabled={isBusy} onClick={onClick}>
      {t('mig.back')}
    </Button>
  );
  const go = (variant: 'primary' | 'secondary') => (
    <>
      {isMoving && (
        <ProgressBar
          label={t('mig.kv_importing')}
          value={
            left.length + applied.length > 1
              ? applied.length / (document?.agents.length ?? 1)
              : undefined
          }
        />
      )}
      <Button
        variant={variant}
        className="seq82-hub__go"
        disabled={isBusy || left.length === 0}
        onClick={move.move}
      >
        {isMoving
          ? t('mig.kv_importing')
          : t('mig.kv_do_import', { value0: names.length > 2 ? names.length : names.join(', ') })}
      </Button>
    </>
  );
  const footers = {
    select: back(onBack),
    review: (
      <>
        {back(move.back)}
        {go('primary')}
      </>
    ),
    done: (
      <>
        {left.length > 0 && go('secondary')}
        <Button variant="primary" disabled={isMoving} onClick={onClose}>
          {t('mig.finish')}
        </Button>
      </>
    ),
  };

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
            <KovaLocalSelector initial={move.snapshot} busy={isBusy} onNext={move.preview} />
          </HubStep>
        )}
        {step === 'review' && (
          <HubStep key="review" number={3} onBack={() => void (isBusy || move.back())}>
            <ReviewStep move={move} />
          </HubStep>
        )}
        {step === 'done' && document && (
          <HubStep key="done">
            <MoveReport move={move} document={document} />
          </HubStep>
        )}
        {error && <FormError key={error}>{error}</FormError>}
      </div>
    </ModalLayer>
  );
}

/*
 * Draws the import window from the state that useHub holds: the current step, the open session,
 * the result, the running action and the error. The steps run from pick through source and review
 * to done, and each has its own content and footer. Two other windows can take the place of the
 * steps: the cloud transfer of one agent, and a separate import window for openkova_local. Both
 * are returned early, while this component and its hub state stay mounted, so the user comes back
 * to the same place.
 */
import { useState } from 'react';
import type { ImportPlatform } from '../../engine/migration/migrationDocument';
import { botsForAgents } from '../../engine/migration/teamGraph';
import { useI18n } from '../../i18n/I18nProvider';
import { Button } from '../../shell/kit/Button';
import { FormError } from '../../shell/kit/FormError';
import { ModalLayer } from '../../shell/kit/ModalLayer';
import { ProgressBar } from '../../shell/kit/ProgressBar';
import { Screen } from '../../shell/screens/Screen';
import type { ImportSession } from '../service/types';
import { CloudTransferModal } from './CloudTransferModal';
import { MigrationCoverageStrip } from './CoverageStrip';
import type { CardSwitches } from './cardSwitches';
import { isCompleteExport } from './coverageDisplay';
import { ExportDropZone } from './ExportDropZone';
import { HubStep } from './HubStep';
import { ImportReport } from './ImportReport';
import { PassportCardList } from './PassportCards';
import { MigrationPlatformPicker } from './PlatformPicker';
import { findPlatform } from './platforms';
import { RedactionBanner } from './RedactionBanner';
import { SourceStep } from './SourceStep';
import { useHub } from './useHub';
import './MigrationHubModal.css';

/**
 * Needs just the document of the session, so the review cannot commit or close it.
 */
interface ExportReviewProps {
  session: Pick<ImportSession, 'document'>;
  /** The platform that the user selected. */
  platform: ImportPlatform;
  /**
   * Says for each memory, by card key, whether it will be imported. setOn takes a whole new map,
   * not a single change.
   */
  on: CardSwitches;
  setOn: (on: CardSwitches) => void;
}

/** Shows the content of an export before it is imported. */
function ExportReview({ session: { document }, platform, on, setOn }: ExportReviewProps) {
  const { t } = useI18n();
  const { source, agents } = document;
  // Compares platforms for ZIP files only. If the user picked chatgpt_dots and the ZIP came from
  // claude_duet, the review shows a note with the title of the detected platform.
  const isOtherPlatform = source.channel === 'zip_archive' && source.platform !== platform;
  const detectedTitle = findPlatform(source.platform)?.title ?? 'mig.p_other';
  return (
    <>
      <RedactionBanner report={document.redaction_report} isComplete={isCompleteExport(document)} />
      <h2>
        {t('mig.review_title')} · {t('mig.agents_found', { value0: agents.length })}
      </h2>
      {isOtherPlatform && (
        <p className="seq82-note">{t('mig.w2_detected', { value0: t(detectedTitle) })}</p>
      )}
      <MigrationCoverageStrip doc={document} />
      <PassportCardList agents={agents} on={on} setOn={setOn} />
    </>
  );
}

interface MigrationHubModalProps {
  /** The platform to import from. If it is set, the window does not ask for it. */
  initialPlatform?: ImportPlatform;
  /** An export that was dropped outside this window. */
  initialFile?: File | Promise<File>;
  /**
   * Ends the whole import window. The cloud transfer gets its own handler, which only returns to
   * the result.
   */
  onClose: () => void;
}

/** Imports agents from another assistant in four steps: platform, export, review and result. */
export function MigrationHubModal({
  initialPlatform,
  initialFile,
  onClose,
}: MigrationHubModalProps) {
  const { t } = useI18n();
  const hub = useHub(initialPlatform, initialFile);
  // The source id of the agent being sent to the cloud, or null while the steps are shown.
  const [cloudAgent, setCloudAgent] = useState<string | null>(null);
  const { step, session, result, running, error } = hub;
  const isBusy = running !== null;

  // Empty until an export has been read. An export without agents also gives an empty list, and
  // then the import button stays disabled.
  const agents = session?.document.agents ?? [];

  // Stays below the hooks, because React needs the same hooks in the same order on each render. An
  // agent without a bot in the result gets an empty name.
  if (cloudAgent && session && result) {
    return (
      <CloudTransferModal
        session={session}
        agentId={cloudAgent}
        botName={botsForAgents(agents, result.bots).get(cloudAgent)?.name ?? ''}
        disabledCardIds={hub.disabledCardIds}
        onTopUp={hub.syncNewer}
        onClose={() => setCloudAgent(null)}
      />
    );
  }

  // In the pick step the normal picker must still appear, or the user could not go back and choose
  // another platform.
  if (hub.platform === 'openkova_local' && step !== 'pick') {
    const props = { onBack: hub.back, onClose, onImported: hub.refresh };
    return <Screen name="KovaImportModal" as="window" onClose={onClose} props={props} />;
  }

  // The import button names one or two agents, such as "Ada, Ben", and shows the number 3 for
  // three agents, so that its text stays short.
  const names = agents.map(({ name }) => name);
  // While an action is running, going back is not possible. The Back button of the browser must
  // not do it either.
  const goBack = () => void (isBusy || hub.back());
  const back = (
    <Button variant="ghost" disabled={isBusy} onClick={hub.back}>
      {t('mig.back')}
    </Button>
  );
  // One entry for each step, looked up by the step name below. The pick step has no footer, and
  // the done step has no Back button.
  const footers = {
    pick: undefined,
    source: back,
    review: (
      <>
        {running === 'import' && <ProgressBar label={t('mig.importing')} />}
        {back}
        <Button
          variant="primary"
          className="seq82-hub__go"
          disabled={isBusy || agents.length === 0}
          onClick={hub.importAgents}
        >
          {running === 'import'
            ? t('mig.importing')
            : t('mig.do_import', { value0: names.length > 2 ? names.length : names.join(', ') })}
        </Button>
      </>
    ),
    done: (
      <Button variant="primary" onClick={onClose}>
        {t('mig.finish')}
      </Button>
    ),
  };

  // The layer counts as busy only during the import itself. While an export is being read the
  // window can still be closed, which cancels the reading. The error is keyed by its text, so a
  // different message mounts a new element.
  return (
    <ModalLayer
      title={t('mig.title')}
      onClose={onClose}
      wide
      testId="seq82-migration-hub"
      isBusy={running === 'import'}
      footer={footers[step]}
    >
      <div className="seq82-hub" data-seq82-step={step} data-seq82-via={session?.via ?? 'browser'}>
        {step === 'pick' && (
          <HubStep key="pick" number={1}>
            <ExportDropZone onExport={hub.openDropped}>
              <MigrationPlatformPicker records={hub.records} onPick={hub.pick} />
            </ExportDropZone>
          </HubStep>
        )}
        {step === 'source' && (
          <HubStep key="source" number={2} onBack={goBack}>
            <SourceStep hub={hub} />
          </HubStep>
        )}
        {step === 'review' && session && (
          <HubStep key="review" number={3} onBack={goBack}>
            <ExportReview session={session} platform={hub.platform} on={hub.on} setOn={hub.setOn} />
          </HubStep>
        )}
        {step === 'done' && session && result && (
          <HubStep key="done">
            <ImportReport
              hub={hub}
              session={session}
              result={result}
              onSendToCloud={setCloudAgent}
              onClose={onClose}
            />
          </HubStep>
        )}
        {error && <FormError key={error}>{error}</FormError>}
      </div>
    </ModalLayer>
  );
}

/*
 * Keeps the current view of the sheet in state and switches between the overview, the account list
 * and the model chooser. Choices in the views end in save, which writes through the engine and
 * refreshes after success. The new selection then returns from the parent as a prop. A successful
 * change of account leads back to the overview, while the model view goes back only if the chosen
 * model has no effort levels left to pick.
 */
import { type ReactNode, useState } from 'react';
import type { Bot, ModelSelection } from '../../engine/records/types';
import { useI18n } from '../../i18n/I18nProvider';
import { openShareSheet } from '../../sharing/shareBot';
import { useSharedBotFor } from '../../sharing/useSharedBotFor';
import { Button } from '../../shell/kit/Button';
import { SheetLayer } from '../../shell/kit/SheetLayer';
import { SheetTopBar } from '../../shell/kit/SheetTopBar';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { ModelChooser } from '../chooser/ModelChooser';
import { useModelSaving } from '../chooser/useModelSaving';
import { AccountView } from './AccountView';
import { BackButton } from './BackButton';
import { ModelScopeNote } from './ModelScopeNote';
import { SheetOverview } from './SheetOverview';
import './ModelSheet.css';

interface MobileModelSheetProps {
  bot: Bot;
  threadId: string;
  selection: ModelSelection | null;
  /**
   * Read once when the sheet mounts; a later change of this prop does not move an open sheet to
   * another view.
   */
  initialView?: 'overview' | 'account' | 'model';
  onClose: () => void;
  onConnectAI?: () => void;
  /** Opens the settings of the backup models. */
  onEditAll?: () => void;
  /** The remaining quota, shown at the top. */
  quota586?: ReactNode;
}

/**
 * The sheet on phones that selects the account, the model, its effort and the backups of a
 * thread.
 */
export function MobileModelSheet({
  bot,
  threadId,
  selection,
  initialView = 'overview',
  onClose,
  onConnectAI,
  onEditAll,
  quota586,
}: MobileModelSheetProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const instances = useStore(engine, (state) => state.instances);
  // A shared bot gets no scope note, and the overview locks its account.
  const shared = useSharedBotFor(bot, instances, selection?.instanceId);
  const [view, setView] = useState(initialView);
  // Refreshes only after an accepted save and passes the result on, as the caller decides by it
  // whether to leave the view.
  const save = async (next: ModelSelection) => {
    const isSaved = await engine.saveModel(bot.id, threadId, next);
    if (isSaved) await engine.refreshAll();
    return isSaved;
  };
  // Covers the overview and the account view, which share one error. The model chooser receives
  // save itself, so its failures do not arrive here.
  const { saving, error, setError, choose } = useModelSaving(save);
  // Clears the shared error first; otherwise a message such as the one for an account without
  // models would follow the user into the next view.
  const show = (next: typeof view) => {
    setError(null);
    setView(next);
  };
  // Closes this sheet before the other one opens, so that the two do not lie on top of each other.
  const share = () => {
    onClose();
    openShareSheet(bot.id);
  };

  return (
    <SheetLayer label={t('Модель')} className="r18-layer--filled" onClose={onClose}>
      <SheetTopBar
        title={t('Модель')}
        left={<span />}
        right={
          <Button variant="primary" size="sm" onClick={onClose}>
            {t('Готово')}
          </Button>
        }
      />
      <div className="model-sheet__view" data-model-view={view}>
        {!shared && <ModelScopeNote bot={bot} threadId={threadId} />}
        {view === 'overview' && (
          <>
            {quota586}
            <SheetOverview
              bot={bot}
              instances={instances}
              selection={selection}
              shared={shared}
              saving={saving}
              error={error}
              onOpen={show}
              onChoose={choose}
              onEditAll={onEditAll}
              onShare={share}
            />
          </>
        )}
        {view === 'account' && (
          <AccountView
            instances={instances}
            selection={selection}
            saving={saving}
            error={error}
            onBack={() => show('overview')}
            onChoose={async (next, name) => {
              // The selection is missing if the account offers no model. Both this case and a
              // failed save stay on the list, where the error is shown; only a successful save
              // returns to the overview.
              if (!next) setError(t('Моделей не найдено'));
              else if (await choose(next, name)) show('overview');
            }}
            onConnect={onConnectAI}
          />
        )}
        {view === 'model' && (
          <>
            <BackButton label={t('Модель')} onClick={() => show('overview')} />
            <p className="model-sheet__lead">{t('Основная модель этого чата')}</p>
            <ModelChooser
              bot={bot}
              threadId={threadId}
              current={selection ?? undefined}
              onConnect={onConnectAI}
              saveModel={save}
              onSaved={(_, hasLevels) => !hasLevels && show('overview')}
            />
          </>
        )}
      </div>
    </SheetLayer>
  );
}

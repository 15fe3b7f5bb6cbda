/*
 * Lets the user take back a change that the bot already applied. The button opens a confirmation
 * dialog, and undo sends the request, after which the card either changes to a label or shows an
 * error and allows another try. UndoChangeCard owns all the state, and UndoDialog only displays it
 * and reports the presses. A card counts as undone if the message says so or if the request
 * succeeded here.
 */
import { Undo2 } from 'lucide-react';
import { useState } from 'react';
import { offlineAsFailure } from '../../engine/endpoints/callFeatureApi';
import { isUndoableCard, undoCardChange } from '../../engine/endpoints/cards';
import type { Message, MessageCard } from '../../engine/records/types';
import { cutText } from '../../engine/shortenText';
import { useI18n } from '../../i18n/I18nProvider';
import { AppModal } from '../../shell/kit/AppModal';
import { Button } from '../../shell/kit/Button';
import { Pill } from '../../shell/kit/Pill';
import { Spinner } from '../../shell/kit/Spinner';
import { useAction } from '../../shell/kit/useAction';
import { useStore } from '../../shell/kit/useStore';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { CardError } from './CardFrame';
import { changeKindLabel, undoErrorText } from './undoLabels';
import './UndoChangeCard.css';

export interface UndoChangeCardProps {
  message: Message;
  threadId: string;
}

/** Undoes a change that the bot applied without asking. */
export function UndoChangeCard({ message, threadId }: UndoChangeCardProps) {
  const { t } = useI18n();
  const { engine } = useWorkspace();
  const botId = useStore(engine, (state) => state.selection?.botId);
  const [isOpen, setIsOpen] = useState(false);
  const { running, run, error, setError, clear } = useAction();
  // Set on success, so that the label appears before the reloaded message confirms it.
  const [isDone, setIsDone] = useState(false);
  const { card } = message;
  // Cards that were not applied automatically have nothing to undo here. The check follows the
  // hooks, which must run on every render.
  if (!card?.autoApplied) return null;
  // Also hides the dialog and the error. If a reloaded message arrives as undone while the dialog
  // is open, the dialog goes away too.
  const isUndone = card.undone || isDone;
  const isRunning = running !== null;

  const open = () => {
    // Removes the error of an earlier attempt, which would otherwise show up in the newly opened
    // dialog.
    clear();
    setIsOpen(true);
  };

  const undo = () =>
    run('undo', async () => {
      const { requestId = '', title } = card;
      // offlineAsFailure turns a lost connection into a failed result, so it takes the same path
      // as a refusal and gets a text from undoErrorText.
      const result = await offlineAsFailure(undoCardChange(engine.api, threadId, requestId));
      if (result.ok) {
        setIsDone(true);
        // Reached only on success. After a failure the dialog stays open with the error, so the
        // user can confirm again.
        setIsOpen(false);
        // The title has no fixed length, so it is shortened for the notice.
        const value0 = cutText(title, 120);
        engine.setNotice(t('Изменение отменено: {value0}', { value0 }));
      } else setError(undoErrorText(result.status, result.error));
      // Runs after success and failure alike, so the card also catches up with a change made
      // elsewhere. It is not awaited, so the action can end before the reload does. Without a
      // selected bot there is no thread to reload.
      if (botId) void engine.loadThread(botId, threadId);
    });

  return (
    <div
      className="undo590"
      data-undo590={message.id}
      data-undo590-state={isUndone ? 'undone' : error ? 'error' : 'idle'}
    >
      {isUndone ? (
        <Pill tone="muted">
          <Undo2 aria-hidden="true" />
          {t('Отменено')}
        </Pill>
      ) : (
        <Button
          size="sm"
          className="undo590__btn"
          title={t('Отменить это изменение')}
          disabled={!isUndoableCard(card)}
          data-undo590-open=""
          onClick={open}
        >
          <Undo2 size={15} aria-hidden="true" />
          {t('Отменить шаг')}
        </Button>
      )}
      {!isUndone && !isOpen && <CardError data-undo590-error="">{error}</CardError>}
      {isOpen && !isUndone && (
        <UndoDialog
          card={card}
          error={error}
          isRunning={isRunning}
          onClose={() => !isRunning && setIsOpen(false)}
          onUndo={undo}
        />
      )}
    </div>
  );
}

/**
 * The dialog has no state, so closing and reopening it loses nothing.
 */
interface UndoDialogProps {
  card: MessageCard;
  /**
   * Shown in the dialog while it is open. Once it is closed, the parent shows the same error below
   * its button.
   */
  error: string | null;
  /**
   * Disables both buttons and puts a spinner in the confirming one, so the request cannot be sent
   * twice from here.
   */
  isRunning: boolean;
  /**
   * Also called by the modal itself. The parent ignores it while the request runs, so the dialog
   * cannot vanish before the result is known.
   */
  onClose: () => void;
  onUndo: () => void;
}

/**
 * Names the change by its kind, title and optional subtitle, so the user can check what will be
 * undone before confirming.
 */
function UndoDialog({ card, error, isRunning, onClose, onUndo }: UndoDialogProps) {
  const { t } = useI18n();
  return (
    <AppModal
      title={t('Отменить изменение?')}
      eyebrow={changeKindLabel(card.changeKind)}
      onClose={onClose}
    >
      <div className="undo590__body">
        <p>{t('Будет отменено:')}</p>
        <blockquote>
          {card.title}
          {card.subtitle && <small>{card.subtitle}</small>}
        </blockquote>
        <p className="undo590__note">
          {t(
            'Tolva вернёт всё, как было до этого изменения. История диалога и журналы останутся — ничего не удаляется.',
          )}
        </p>
        <CardError>{error}</CardError>
      </div>
      <footer className="dialog-actions">
        <Button variant="ghost" disabled={isRunning} onClick={onClose}>
          {t('Не отменять')}
        </Button>
        <Button variant="primary" disabled={isRunning} data-undo590-confirm-btn="" onClick={onUndo}>
          {isRunning ? <Spinner /> : <Undo2 size={16} aria-hidden="true" />}
          {t('Да, отменить')}
        </Button>
      </footer>
    </AppModal>
  );
}

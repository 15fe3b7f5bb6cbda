/*
 * Lays out the message composer: the text field, the hidden file inputs, the plus menu, the
 * attachment chips and the bottom row. Files from the inputs all go to `attachments.attach`, and
 * submitting the form goes to `sending.submit`. The stores in `parts` carry the shared state, so
 * the field, the chips, the hint and the send button read from the same source. The parent
 * supplies the handlers for apps, skills, teaching and markup.
 */
import { type ReactNode, Suspense, useRef } from 'react';
import { useI18n } from '../i18n/I18nProvider';
import { lazyNamed } from '../shell/kit/lazyNamed';
import { useStore } from '../shell/kit/useStore';
import { Screen } from '../shell/screens/Screen';
import { ComposerField } from './ComposerField';
import { isUploading } from './composerState';
import { ComposerPlusMenu } from './plusMenu/ComposerPlusMenu';
import { SendButton } from './SendButton';
import { getComposerHint } from './sendRules';
import type { Attachments, ComposerParts, MarkupTarget, SendGate, Sending } from './types';
import './ComposerForm.css';

/**
 * Loaded separately from the form. Its Suspense boundary renders nothing meanwhile, so the field
 * stays usable.
 */
const AttachmentChips = lazyNamed(() => import('./AttachmentChips'), 'AttachmentChips');

export interface ComposerFormProps {
  parts: ComposerParts;
  attachments: Attachments;
  sending: Sending;
  sendsWithModifier: boolean;
  hasNoModel: boolean;
  isStarterBlocked: boolean;
  /** The start of the bottom row: the model, the context usage and the remaining free messages. */
  tools: ReactNode;
  /** Displayed at the top of the plus menu. */
  quota?: ReactNode;
  /**
   * The optional handlers are passed on as they are, undefined included, to the plus menu or the
   * slash commands.
   */
  onOpenApps?: () => void;
  onConnectApps?: () => void;
  onOpenSkills?: () => void;
  onTeach: () => void;
  onMarkUp: (target: MarkupTarget) => void;
}

export function ComposerForm({
  parts,
  attachments,
  sending,
  sendsWithModifier,
  hasNoModel,
  isStarterBlocked,
  tools,
  quota,
  onOpenApps,
  onConnectApps,
  onOpenSkills,
  onTeach,
  onMarkUp,
}: ComposerFormProps) {
  const { t } = useI18n();
  const { engine, outbox, composer } = parts;
  const botId = useStore(engine, (state) => state.selection?.botId);
  const threadId = useStore(engine, (state) => state.selection?.threadId);
  const hasUpload = useStore(composer, (state) => isUploading(state, threadId));
  // With a bot selected, an upload disables the plus menu only while online. Offline, the menu
  // stays available, so more files can be added.
  const isOffline = useStore(outbox, (state) => state.offline);
  const worksUntilDone = useStore(composer, (state) => state.worksUntilDone);
  // Three inputs are needed because `accept`, `capture` and `multiple` are fixed per element: any
  // files, one photo from the camera, or several images from the library.
  const fileInput = useRef<HTMLInputElement>(null);
  const cameraInput = useRef<HTMLInputElement>(null);
  const photoInput = useRef<HTMLInputElement>(null);
  // The hint and the send button get the same gate, so both judge by the same conditions.
  const gate = { hasNoModel, isStarterBlocked };

  // Shared by the three inputs. Each adds its own ref, label and limits after the spread.
  const inputProps = {
    type: 'file',
    hidden: true,
    onChange({ currentTarget }: { currentTarget: HTMLInputElement }) {
      // `files` is a live list, which the reset below empties. The spread copies it first.
      void attachments.attach([...(currentTarget.files ?? [])]);
      // Resets the input, so that choosing the same file again triggers a change event.
      currentTarget.value = '';
    },
  };
  // Opens the browser's file dialog through the hidden input. The plus menu and the slash commands
  // both use it.
  const onAttach = () => fileInput.current?.click();

  return (
    <form
      className="composer"
      // The whole box looks like a text field, so a press between the controls focuses the field.
      onMouseDown={(event) => {
        // `matches` tests the pressed element itself and not its ancestors, so a press on a button
        // or in the text field keeps its normal effect.
        if (!(event.target as Element).matches('.composer, .composer-bottom, .composer-hint'))
          return;
        // The default action of the press would move the focus away from the field again.
        event.preventDefault();
        event.currentTarget.querySelector('textarea')?.focus();
      }}
      onSubmit={(event) => {
        // Without this, the browser would submit the form itself and load a page.
        event.preventDefault();
        void sending.submit();
      }}
    >
      <ComposerField
        parts={parts}
        attachments={attachments}
        sending={sending}
        sendsWithModifier={sendsWithModifier}
        slashCommands={{ onAttach, onTeach, onConnectApps, onOpenSkills }}
      >
        <input {...inputProps} ref={fileInput} multiple aria-label={t('Прикрепить файлы')} />
        <input
          {...inputProps}
          ref={cameraInput}
          accept="image/*"
          capture="environment"
          aria-label={t('Сделать фото камерой')}
        />
        <input
          {...inputProps}
          ref={photoInput}
          accept="image/*"
          multiple
          aria-label={t('Выбрать фото из медиатеки')}
        />
        <ComposerPlusMenu
          disabled={!botId || (hasUpload && !isOffline)}
          uploadBusy={hasUpload}
          workUntilDone={worksUntilDone}
          onAttach={onAttach}
          onCamera={() => cameraInput.current?.click()}
          onPhotos={() => photoInput.current?.click()}
          onPaste={attachments.pasteFromClipboard}
          onApps={onOpenApps}
          onSkills={onOpenSkills}
          onToggleWork={() => composer.set({ worksUntilDone: !worksUntilDone })}
          onTeach={onTeach}
          quota={quota}
        />
      </ComposerField>
      <Suspense fallback={null}>
        <AttachmentChips parts={parts} attachments={attachments} onMarkUp={onMarkUp} />
      </Suspense>
      <div className="composer-bottom composer-bottom--r20b" data-r20b-clean-composer>
        {tools}
        <ComposerHint parts={parts} gate={gate} />
        <div className="composer-actions">
          <Screen name="DictationControl" as="background" props={{ parts, attachments }} />
          <Screen name="LiveCallControl" as="background" />
          <SendButton parts={parts} gate={gate} />
        </div>
      </div>
    </form>
  );
}

/** A line beside the controls that explains what happens to the next message. */
function ComposerHint({ parts, gate }: { parts: ComposerParts; gate: SendGate }) {
  const { t } = useI18n();
  const { engine, outbox, composer } = parts;
  const botName = useStore(engine, (state) => state.selectedBot?.name) || 'Tolva';
  // The time in which the user's own message is being sent does not count as busy. With `busy` and
  // `sending` both true, the result is false.
  const isBusy = useStore(engine, (state) => state.busy && !state.sending);
  const isOffline = useStore(outbox, (state) => state.offline);
  const threadId = useStore(engine, (state) => state.selection?.threadId);
  const hasUpload = useStore(composer, (state) => isUploading(state, threadId));
  const worksUntilDone = useStore(composer, (state) => state.worksUntilDone);
  // Gathers the gate and the live state into one object, so that getComposerHint can choose the
  // text without access to the stores.
  const state = { ...gate, worksUntilDone, isOffline, isUploading: hasUpload, isBusy };
  const key = getComposerHint(state);
  // No key means there is nothing to explain, and the element is left out entirely.
  if (!key) return null;
  const text = t(key, { value0: botName });
  return (
    <span className="composer-hint" title={text}>
      {text}
    </span>
  );
}

import { type ReactNode, Suspense, useRef } from 'react';
import { useI18n } from '../i18n/I18nProvider';
import { lazyNamed } from '../shell/kit/lazyNamed';
import { useStore } from '../shell/kit/useStore';
import { Screen } from '../shell/screens/Screen';
import { ComposerField } from './ComposerField';
import { ComposerHint } from './ComposerHint';
import { ComposerPlusMenu } from './plus/ComposerPlusMenu';
import { SendButton } from './SendButton';
import type { Attachments, ComposerParts, MarkupTarget, Sending } from './types';
import './ComposerForm.css';

const AttachmentChips = lazyNamed(() => import('./AttachmentChips'), 'AttachmentChips');

export interface ComposerFormProps {
  parts: ComposerParts;
  attachments: Attachments;
  sending: Sending;
  sendsWithModifier: boolean;
  hasNoModel: boolean;
  isStarterBlocked: boolean;
  /** The model pill, the context meter and the Starter pill: the start of the bottom row. */
  tools: ReactNode;
  /** Stands on top of the plus menu. */
  quota?: ReactNode;
  /** Shows the published apps. */
  onOpenApps?: () => void;
  onConnectApps?: () => void;
  onOpenSkills?: () => void;
  onTeach: () => void;
  onMarkUp: (target: MarkupTarget) => void;
}

/** The form in which the next message is written. */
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
  const isUploading = useStore(composer, (state) => state.isUploading);
  const isOffline = useStore(outbox, (state) => state.offline);
  const worksUntilDone = useStore(composer, (state) => state.worksUntilDone);
  const files = useRef<HTMLInputElement>(null);
  const camera = useRef<HTMLInputElement>(null);
  const photos = useRef<HTMLInputElement>(null);
  const gate = { hasNoModel, isStarterBlocked };

  const picker = {
    type: 'file',
    hidden: true,
    onChange({ currentTarget }: { currentTarget: HTMLInputElement }) {
      // The list empties with the field.
      void attachments.attach([...(currentTarget.files ?? [])]);
      // The same file can be chosen again.
      currentTarget.value = '';
    },
  };
  const onAttach = () => files.current?.click();

  return (
    <form
      className="composer"
      // All of the box looks like the field, so a press anywhere between the controls begins to write.
      onMouseDown={(event) => {
        if (!(event.target as Element).matches('.composer, .composer-bottom, .composer-hint'))
          return;
        event.preventDefault();
        event.currentTarget.querySelector('textarea')?.focus();
      }}
      onSubmit={(event) => {
        event.preventDefault();
        void sending.submit();
      }}
    >
      <ComposerField
        parts={parts}
        attachments={attachments}
        sending={sending}
        sendsWithModifier={sendsWithModifier}
        ways={{ onAttach, onTeach, onConnectApps, onOpenSkills }}
      >
        <input {...picker} ref={files} multiple aria-label={t('Прикрепить файлы')} />
        <input
          {...picker}
          ref={camera}
          accept="image/*"
          capture="environment"
          aria-label={t('Сделать фото камерой')}
        />
        <input
          {...picker}
          ref={photos}
          accept="image/*"
          multiple
          aria-label={t('Выбрать фото из медиатеки')}
        />
        <ComposerPlusMenu
          disabled={!botId || (isUploading && !isOffline)}
          uploadBusy={isUploading}
          workUntilDone={worksUntilDone}
          onAttach={onAttach}
          onCamera={() => camera.current?.click()}
          onPhotos={() => photos.current?.click()}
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

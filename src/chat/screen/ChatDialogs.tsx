/*
 * Renders the dialogs that the state of the chat view asks for. Each part subscribes to its own
 * fields of `view`, returns null while it has nothing to show, and closes by resetting those
 * fields. Code elsewhere therefore opens a dialog by setting a field, without a reference to it.
 * The `Suspense` around them shows nothing while a dialog is loading.
 */
import { Suspense } from 'react';
import { attachMarkedImage } from '../../composer/markup/attachMarkedImage';
import { useI18n } from '../../i18n/I18nProvider';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useChat } from '../ChatParts';
import { QuotaIndicator } from '../readiness/QuotaIndicator';

const ImageMarkupSeq69 = lazyNamed(
  () => import('../../composer/markup/ImageMarkupSeq69'),
  'ImageMarkupSeq69',
);
const TeachTaskModal = lazyNamed(
  () => import('../../composer/plusMenu/TeachTaskModal'),
  'TeachTaskModal',
);

function MarkupDialog() {
  const { composer, view, attachments } = useChat();
  const markup = useStore(view, (state) => state.markup);
  if (!markup) return null;
  const close = () => view.set({ markup: null });
  // Closing sets the stored `markup` to null, but this function still holds the value from its
  // render and can pass it on with the edited file.
  const finish = (file: File) => {
    close();
    void attachMarkedImage({ composer, attachments }, markup, file);
  };
  const { file, url } = markup;
  return <ImageMarkupSeq69 file={file} address={url} onCancel={close} onDone={finish} />;
}

function TeachDialog() {
  const { t } = useI18n();
  const { engine, view } = useChat();
  const bot = useStore(engine, (state) => state.selectedBot);
  const isOpen = useStore(view, (state) => state.isTeachOpen);
  if (!isOpen || !bot) return null;
  const close = () => view.set({ isTeachOpen: false });
  return (
    <TeachTaskModal
      botId={bot.id}
      botName={bot.name}
      onClose={close}
      onSaved={() => {
        // The dialog closes before the notice appears.
        close();
        engine.setNotice(t('Изменения сохранены'));
      }}
    />
  );
}

function ModelDialogs() {
  const { engine, readiness, view } = useChat();
  const { callbacks } = useWorkspace();
  const isSponsored = useStore(readiness, (state) => state.isSponsored);
  const bot = useStore(engine, (state) => state.selectedBot);
  // The model of the thread takes precedence over the model of the bot as the selection shown in
  // the sheet.
  const thread = useStore(engine, (state) => state.selectedTask);
  const threadId = useStore(engine, (state) => state.selection?.threadId) ?? '';
  // Null means that the sheet is closed. Any other value also names the view it starts with.
  const sheet = useStore(view, (state) => state.modelSheet);
  const isFailoverOpen = useStore(view, (state) => state.isFailoverOpen);
  if (!bot) return null;
  const { onConnectAI, onOpenBot } = callbacks;
  // Closes whichever model dialog is open and also ends the choice of an own model for a shared
  // bot. Without that second step, `readiness` would not learn that the user has stopped choosing.
  const closeAll = () => {
    view.set({ modelSheet: null, isFailoverOpen: false });
    readiness.requestOwnModel(false);
  };
  // Replaces the sheet with the failover dialog in a single update. Unlike `closeAll`, it does not
  // end the choice of an own model, because the user is still choosing.
  const editAll = () => view.set({ modelSheet: null, isFailoverOpen: true });
  // Builds a handler that closes the dialogs before it runs the callback, so they do not stay open
  // over what the callback shows. Where the workspace provides no callback, the `&&` below passes
  // on the missing value instead of a handler that could only close.
  const closeThen = (callback: () => void) => () => {
    closeAll();
    callback();
  };
  return (
    <>
      {isFailoverOpen && (
        <Screen
          name="ModelFailoverModal"
          as="background"
          props={{
            bot,
            onClose: closeAll,
            onConnectAI: onConnectAI && closeThen(onConnectAI),
            onOpenBotSettings: onOpenBot && closeThen(onOpenBot),
          }}
        />
      )}
      {sheet && (
        <Screen
          name="MobileModelSheet"
          as="background"
          props={{
            bot,
            threadId,
            selection: thread?.modelSelection ?? bot.modelSelection ?? null,
            initialView: sheet,
            onClose: closeAll,
            onConnectAI: onConnectAI && closeThen(onConnectAI),
            onEditAll: isSponsored ? undefined : editAll,
            quota586: <QuotaIndicator />,
          }}
        />
      )}
    </>
  );
}

/** The dialogs of the chat: marking up an image, teaching a task, and choosing models. */
export function ChatDialogs() {
  return (
    <Suspense fallback={null}>
      <MarkupDialog />
      <TeachDialog />
      <ModelDialogs />
    </Suspense>
  );
}

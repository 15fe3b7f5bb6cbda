/*
 * Chooses a hint from the caller's gate and the live state of the engine, outbox and composer
 * stores, and renders its translated text, or nothing when `getComposerHint` returns no key.
 */
import { useI18n } from '../i18n/I18nProvider';
import { useStore } from '../shell/kit/useStore';
import { getComposerHint } from './sendRules';
import type { ComposerParts, SendGate } from './types';

/** A line beside the controls that explains what happens to the next message. */
export function ComposerHint({ parts, gate }: { parts: ComposerParts; gate: SendGate }) {
  // The hooks stay above the `return null` below, because React needs the same hook order in every
  // render.
  const { t } = useI18n();
  const { engine, outbox, composer } = parts;
  const botName = useStore(engine, (state) => state.selectedBot?.name) || 'Tolva';
  const isBusy = useStore(engine, (state) => state.busy && !state.sending);
  const isOffline = useStore(outbox, (state) => state.offline);
  const isUploading = useStore(composer, (state) => state.isUploading);
  const worksUntilDone = useStore(composer, (state) => state.worksUntilDone);
  const key = getComposerHint({ ...gate, worksUntilDone, isOffline, isUploading, isBusy });
  if (!key) return null;
  const text = t(key, { value0: botName });
  return (
    <span className="composer-hint" title={text}>
      {text}
    </span>
  );
}

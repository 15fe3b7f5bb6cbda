/*
 * Stacks the bottom of the chat: notes on top, then either the composer form or the note for an
 * imported chat, and the disclaimer in both cases. `ComposerArea` takes the stores from `useChat`
 * and hands the whole set to `ComposerForm`, together with ready-made elements for the model
 * button and the quota. What the user does in the form goes out through workspace callbacks or
 * into the `view` store, which the other parts of the chat share.
 */
import { ChevronDown, Sparkles } from 'lucide-react';
import { Suspense } from 'react';
import { ComposerForm } from '../../composer';
import { useI18n } from '../../i18n/I18nProvider';
import { lazyNamed } from '../../shell/kit/lazyNamed';
import { useStore } from '../../shell/kit/useStore';
import { Screen } from '../../shell/screens/Screen';
import { useWorkspace } from '../../shell/screens/useWorkspace';
import { useGeneralPref } from '../../shell/stores/generalPrefs';
import { useChat } from '../ChatParts';
import { openModelSheet } from './openModelDialog';
import { useIsImported } from './useIsImported';
import './ComposerArea.css';

/**
 * An import runs only when its loader is called, so none of these modules loads together with this
 * one. The second argument has to equal the module's export name.
 */
const ComposerNotes = lazyNamed(() => import('./ComposerNotes'), 'ComposerNotes');
const ImportedChatNote = lazyNamed(() => import('./ImportedChatNote'), 'ImportedChatNote');
const QuotaIndicator = lazyNamed(() => import('../readiness/QuotaIndicator'), 'QuotaIndicator');
const ContextMeter = lazyNamed(() => import('../tools/context/ContextMeter'), 'ContextMeter');

/** The model and the context usage, at the start of the composer's bottom row. */
function ComposerTools() {
  const { t } = useI18n();
  const chat = useChat();
  const { readiness } = chat;
  // `composerLabel` is the visible text and part of the accessible name, while `headerLabel`
  // serves only as the tooltip.
  const label = useStore(readiness, (state) => state.composerLabel);
  const modelLabel = useStore(readiness, (state) => state.headerLabel);
  const isStarterBlocked = useStore(readiness, (state) => state.isStarterBlocked);
  const starter = useStore(readiness, (state) => state.starter);
  // The button stands outside the boundary, so it stays visible and usable while the lazy meter
  // loads.
  return (
    <>
      <button
        type="button"
        className="composer-model-r20b"
        data-r20b-model-pill
        aria-label={`${t('Модель')}: ${label}`}
        title={modelLabel}
        onClick={() => openModelSheet(chat)}
      >
        <Sparkles aria-hidden="true" />
        <span>{label}</span>
        <ChevronDown aria-hidden="true" />
      </button>
      <Suspense fallback={null}>
        {/* Appears only after the model's name has loaded, because the name would move it. */}
        {label && <ContextMeter />}
        {isStarterBlocked && starter && (
          <span className="composer-starter586">
            <Screen name="StarterPill" as="background" props={{ status: starter }} />
          </span>
        )}
      </Suspense>
    </>
  );
}

/** The area below the feed: notes, composer and disclaimer. */
export function ComposerArea() {
  const { t } = useI18n();
  const chat = useChat();
  const { readiness, view, attachments, sending } = chat;
  const { callbacks } = useWorkspace();
  const hasNoModel = useStore(readiness, (state) => state.hasNoModel);
  const isStarterBlocked = useStore(readiness, (state) => state.isStarterBlocked);
  const isReadOnly = useStore(view, (state) => state.isReadOnly);
  // An imported chat gets no form at all. `isReadOnly` alone does not remove the form; it marks
  // the wrapper and is otherwise left to the parts that read it.
  const isImported = useIsImported();
  const sendsWithModifier = useGeneralPref('sendWithModEnter');
  // The names shift on the way into the form: its `onOpenApps` receives `onOpenProfileApps`, and
  // its `onConnectApps` receives `onOpenApps`. Matching them by name would open the wrong place.
  const { onOpenProfileApps, onOpenApps, onOpenSkills } = callbacks;

  // `|| undefined` makes React leave the attribute out. A plain `false` would be written as the
  // text "false", and a selector that tests only for the attribute would still match.
  return (
    <div className="composer-wrap" data-r19-readonly={isReadOnly || undefined}>
      <Suspense fallback={null}>
        <ComposerNotes />
      </Suspense>
      {isImported ? (
        <Suspense fallback={null}>
          <ImportedChatNote />
        </Suspense>
      ) : (
        <ComposerForm
          parts={chat}
          attachments={attachments}
          sending={sending}
          sendsWithModifier={sendsWithModifier}
          hasNoModel={hasNoModel}
          isStarterBlocked={isStarterBlocked}
          tools={<ComposerTools />}
          quota={<QuotaIndicator />}
          onOpenApps={onOpenProfileApps}
          onConnectApps={onOpenApps}
          onOpenSkills={onOpenSkills}
          onTeach={() => view.set({ isTeachOpen: true })}
          onMarkUp={(markup) => view.set({ markup })}
        />
      )}
      <p className="composer-note composer-note--ai831" data-ai-disclaimer>
        {t(
          'Tolva — ИИ-ассистент и может ошибаться. Проверяйте важные решения перед подтверждением.',
        )}
      </p>
    </div>
  );
}

import {
  type ReactNode,
  type RefObject,
  Suspense,
  useLayoutEffect,
  useReducer,
  useRef,
  useState,
} from 'react';
import { useI18n } from '../i18n/I18nProvider';
import { lazyNamed } from '../shell/kit/lazyNamed';
import { getPastedFiles } from '../shell/kit/pastedFiles';
import { useStore } from '../shell/kit/useStore';
import { setDraft } from './composerState';
import { getEnterAction } from './enterAction';
import type { SuggestionAria } from './suggestions/ComposerSuggestions';
import type { SlashCommands } from './suggestions/getSuggestions';
import type { ComposerPopover } from './suggestions/useComposerPopover';
import type { Attachments, ComposerParts, Sending } from './types';

const ComposerSuggestions = lazyNamed(
  () => import('./suggestions/ComposerSuggestions'),
  'ComposerSuggestions',
);

/** Fits the height of the field to its text in browsers without `field-sizing`. */
function useAutoHeight(field: RefObject<HTMLTextAreaElement | null>, text: string): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: each new `text` can need another height
  useLayoutEffect(() => {
    if (!field.current || CSS.supports('field-sizing', 'content')) return;
    field.current.style.height = 'auto';
    field.current.style.height = `${field.current.scrollHeight}px`;
  }, [field, text]);
}

interface ComposerFieldProps {
  parts: ComposerParts;
  attachments: Attachments;
  sending: Sending;
  sendsWithModifier: boolean;
  slashCommands: SlashCommands;
  /** The controls that come before the text field in the tab order. */
  children: ReactNode;
}

/**
 * The text field with its suggestions. It is a component of its own, so that typing does not
 * re-render the rest of the page.
 */
export function ComposerField({
  parts,
  attachments,
  sending,
  sendsWithModifier,
  slashCommands,
  children,
}: ComposerFieldProps) {
  const { t } = useI18n();
  const { engine, composer } = parts;
  const field = useRef<HTMLTextAreaElement>(null);
  const isComposing = useRef(false);
  const threadId = useStore(engine, (state) => state.selection?.threadId) ?? '';
  const botId = useStore(engine, (state) => state.selection?.botId);
  const botName = useStore(engine, (state) => state.selectedBot?.name) || 'Tolva';
  const text = useStore(composer, (state) => state.drafts[threadId]) ?? '';
  const setText = (next: string) => setDraft(composer, threadId, next);
  const [, rerender] = useReducer((count: number) => count + 1, 0);
  useAutoHeight(field, text);

  const onSuggestionKey = useRef<ComposerPopover['onKeyDown']>(null);
  const [suggestionAria, setSuggestionAria] = useState<SuggestionAria>();

  return (
    <>
      <Suspense fallback={null}>
        <ComposerSuggestions
          // Remounts the suggestions for each bot, because each bot has its own skills. The text
          // field stays mounted: removing a focused field makes the browser lay out the whole
          // page.
          key={botId}
          parts={parts}
          slashCommands={slashCommands}
          field={field}
          text={text}
          setText={setText}
          keyHandler={onSuggestionKey}
          onChange={setSuggestionAria}
        />
      </Suspense>
      {children}
      <textarea
        id="tolva-composer"
        ref={field}
        rows={1}
        aria-label={t('Сообщение боту {value0}', { value0: botName })}
        {...suggestionAria}
        placeholder={t('Сообщение боту {value0}…', { value0: botName })}
        enterKeyHint={sendsWithModifier ? 'enter' : 'send'}
        disabled={!threadId}
        value={text}
        onChange={(event) => {
          setText(event.target.value);
          // A newly mounted field is not subscribed to the store yet. Without this render, React
          // would reset the typed text, and Enter would find the field empty.
          rerender();
        }}
        onCompositionStart={() => {
          isComposing.current = true;
        }}
        onCompositionEnd={() => {
          isComposing.current = false;
        }}
        onPaste={(event) => {
          const files = getPastedFiles(event.clipboardData);
          if (files.length === 0) return;
          event.preventDefault();
          void attachments.attach(files);
        }}
        onKeyDown={(event) => {
          if (onSuggestionKey.current?.(event)) return;
          const action = getEnterAction(event, {
            isEmpty: !text.trim() && !composer.get().files[threadId]?.length,
            isComposing: isComposing.current,
            sendsWithModifier,
          });
          if (action === 'leave') return;
          event.preventDefault();
          if (action === 'send') void sending.submit();
        }}
      />
    </>
  );
}

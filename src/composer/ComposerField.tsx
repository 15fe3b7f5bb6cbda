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
import { useStore } from '../shell/kit/useStore';
import { pastedFiles } from './clipboard';
import { setDraft } from './composerState';
import { enterAction } from './enterKey';
import type { OpenSuggestions } from './popup/ComposerSuggestions';
import type { ComposerPopover } from './popup/useComposerPopover';
import type { SlashWays } from './suggestions';
import type { Attachments, ComposerParts, Sending } from './types';

const ComposerSuggestions = lazyNamed(
  () => import('./popup/ComposerSuggestions'),
  'ComposerSuggestions',
);

/** For browsers that cannot fit a field to its text by themselves. */
function useFittingHeight(field: RefObject<HTMLTextAreaElement | null>, text: string): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: each text has its own height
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
  ways: SlashWays;
  /** What is reached before the text. */
  children: ReactNode;
}

/** The text field with its suggestions: the only part of the page that draws for a keystroke. */
export function ComposerField({
  parts,
  attachments,
  sending,
  sendsWithModifier,
  ways,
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
  const write = (next: string) => setDraft(composer, threadId, next);
  const [, draw] = useReducer((count: number) => count + 1, 0);
  useFittingHeight(field, text);

  const suggestionKeys = useRef<ComposerPopover['onKeyDown']>(null);
  const [openSuggestions, setOpenSuggestions] = useState<OpenSuggestions>();

  return (
    <>
      <Suspense fallback={null}>
        <ComposerSuggestions
          // Each bot has skills of its own to suggest. The field stays: to take away the one that
          // has the focus, the browser lays out the whole page.
          key={botId}
          parts={parts}
          ways={ways}
          field={field}
          text={text}
          write={write}
          keys={suggestionKeys}
          onChange={setOpenSuggestions}
        />
      </Suspense>
      {children}
      <textarea
        id="tolva-composer"
        ref={field}
        rows={1}
        aria-label={t('Сообщение боту {value0}', { value0: botName })}
        {...openSuggestions}
        placeholder={t('Сообщение боту {value0}…', { value0: botName })}
        enterKeyHint={sendsWithModifier ? 'enter' : 'send'}
        disabled={!threadId}
        value={text}
        onChange={(event) => {
          write(event.target.value);
          // A field that has only just appeared does not hear the store yet. It would take back what
          // was typed, and Enter would find it empty.
          draw();
        }}
        onCompositionStart={() => {
          isComposing.current = true;
        }}
        onCompositionEnd={() => {
          isComposing.current = false;
        }}
        onPaste={(event) => {
          const files = pastedFiles(event.clipboardData);
          if (files.length === 0) return;
          event.preventDefault();
          void attachments.attach(files);
        }}
        onKeyDown={(event) => {
          if (suggestionKeys.current?.(event)) return;
          const action = enterAction(event, {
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

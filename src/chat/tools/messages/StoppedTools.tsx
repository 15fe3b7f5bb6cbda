/*
 * Shows a badge and the tools for one answer that was cut off. The partial supplies the text to
 * copy, while the engine and view stores decide whether the answer can be continued. Continuing is
 * offered on the last partial only, while the engine is idle, the view is writable and the partial
 * has not been continued yet.
 */
import { Check, Copy, Play } from 'lucide-react';
import { useI18n } from '../../../i18n/I18nProvider';
import type { StoppedPartial } from '../../../shell/engineState/types';
import { Button } from '../../../shell/kit/Button';
import { CopyLabel } from '../../../shell/kit/CopyLabel';
import { useStore } from '../../../shell/kit/useStore';
import { useTransientValue } from '../../../shell/kit/useTransientValue';
import { useChat } from '../../ChatParts';
import { copyMessageMarkdown } from './copyMessageMarkdown';
import './StoppedTools.css';

/** Buttons to copy or continue a stopped answer. */
export function StoppedTools({ partial }: { partial: StoppedPartial }) {
  const { t } = useI18n();
  const { engine, view, feed } = useChat();
  const isBusy = useStore(engine, (state) => state.busy);
  const isReadOnly = useStore(view, (state) => state.isReadOnly);
  // With an empty list, at(-1) gives undefined, which equals no id, so the button stays hidden.
  const isLast = useStore(engine, (state) => state.selectedStoppedSeq65.at(-1)?.id === partial.id);
  const [copied, showCopied] = useTransientValue<'copy'>(1500);
  const copy = async () => {
    // The check mark appears only after a copy that succeeded; a failed one leaves the label as it
    // was.
    if (await copyMessageMarkdown(partial.text)) showCopied('copy');
  };
  const continueAnswer = () => {
    feed.pin();
    // The call names no partial, so a button on an older row could not say which answer it means.
    // This is why isLast guards it.
    void engine.continueStoppedSeq65();
  };
  return (
    <div className="stopped-seq65__row" data-find590-skip>
      <span className="stopped-seq65__badge" role="status">
        {t('Остановлено')}
      </span>
      <Button
        variant="ghost"
        size="sm"
        aria-label={copied ? t('Скопировано') : t('Копировать')}
        title={t('Копировать')}
        onClick={copy}
      >
        {copied ? <Check aria-hidden="true" /> : <Copy aria-hidden="true" />}
        <CopyLabel isCopied={Boolean(copied)}>{t('Копировать')}</CopyLabel>
      </Button>
      {!isBusy && !isReadOnly && isLast && !partial.isContinued && (
        <Button size="sm" data-stopped-continue-seq65="" onClick={continueAnswer}>
          <Play aria-hidden="true" />
          {t('Продолжить')}
        </Button>
      )}
    </div>
  );
}

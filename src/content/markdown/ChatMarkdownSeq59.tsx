import { startTransition, useEffect, useMemo, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import type { MessageContext } from './drawing';
import type { FileChipComponent, FileLinkContext } from './fileContext';
import { MarkdownBlock } from './MarkdownBlock';
import { PlainParagraphs } from './PlainParagraphs';
import { readMessage } from './text/readMessage';

export interface ChatMarkdownProps {
  text: string;
  streaming?: boolean;
  file?: FileLinkContext | undefined;
  FileChip?: FileChipComponent | undefined;
}

/** So many characters can be formatted at once without a pause that people notice. */
const drawnAtOnce = 60_000;
/** What lies beyond stays plain text. */
const drawnAtMost = 150_000;
/** What a block costs beside its characters, in characters. */
const costOfBlock = 60;
/** One formula, between two of them, costs as much as a line of text. */
const costOfDollar = 40;

const withoutFiles: MessageContext = {};

const costOf = (block: string) => {
  const dollars = block.startsWith('```') ? 0 : block.split('$').length - 1;
  return block.length + costOfBlock + dollars * costOfDollar;
};

/** How many blocks from the start on cost no more than the given number of characters. */
function countBlocks(blocks: string[], characters: number): number {
  let left = characters;
  const end = blocks.findIndex((block) => {
    left -= costOf(block);
    return left < 0;
  });
  return end < 0 ? blocks.length : end;
}

export function ChatMarkdownSeq59({ text, streaming = false, file, FileChip }: ChatMarkdownProps) {
  const { t } = useI18n();
  const { blocks, notes, isOpen } = useMemo(() => readMessage(text, streaming), [text, streaming]);
  const context = useMemo(() => ({ file, FileChip }), [file, FileChip]);

  // A very long message is formatted in steps, between which the page answers.
  const [isWhole, setWhole] = useState(() => countBlocks(blocks, drawnAtOnce) === blocks.length);
  useEffect(() => {
    if (!isWhole) startTransition(() => setWhole(true));
  }, [isWhole]);
  const drawn = countBlocks(blocks, isWhole ? drawnAtMost : drawnAtOnce);

  // The files of a message become known only at its end, which must not draw everything again.
  const contextOf = (block: string) => (block.includes('file://') ? context : withoutFiles);

  return (
    <>
      {blocks.slice(0, drawn).map((block, position) => (
        <MarkdownBlock
          // biome-ignore lint/suspicious/noArrayIndexKey: a growing text only adds blocks at its end
          key={position}
          text={block}
          isOpen={isOpen && position === blocks.length - 1}
          context={contextOf(block)}
        />
      ))}
      {drawn < blocks.length && <PlainParagraphs text={blocks.slice(drawn).join('\n\n')} />}
      {notes.length > 0 && (
        <section className="message-notes" aria-label={t('Сноски')}>
          <ol className="message-list-seq58">
            {notes.map((note, position) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a note is its number
              <li key={position}>
                <MarkdownBlock text={note} isOpen={false} context={contextOf(note)} />
              </li>
            ))}
          </ol>
        </section>
      )}
    </>
  );
}

import { startTransition, useEffect, useMemo, useState } from 'react';
import { useI18n } from '../../i18n/I18nProvider';
import type { MessageContext } from './drawing';
import type { FileChipComponent, FileLinkContext } from './fileContext';
import { MarkdownBlock } from './MarkdownBlock';
import { PlainParagraphs } from './PlainParagraphs';
import { readMessage } from './text/readMessage';
import type { Block } from './text/references';

export interface ChatMarkdownProps {
  text: string;
  streaming?: boolean;
  file?: FileLinkContext | undefined;
  FileChip?: FileChipComponent | undefined;
  hasPages?: boolean | undefined;
}

/** So many characters can be formatted at once without a pause that people notice. */
const drawnAtOnce = 60_000;
/** What lies beyond stays plain text. */
const drawnAtMost = 150_000;
/** What a block costs beside its characters, in characters. */
const costOfBlock = 60;
/** One formula, between two of them, costs as much as a line of text. */
const costOfDollar = 40;

const withPages: MessageContext = { hasPages: true };
const withoutPages: MessageContext = { hasPages: false };

const costOf = ({ text: block }: Block) => {
  const dollars = block.startsWith('```') ? 0 : block.split('$').length - 1;
  return block.length + costOfBlock + dollars * costOfDollar;
};

const textOf = (blocks: Block[]) => blocks.map(({ text }) => text).join('\n\n');

/** How many blocks from the start on cost no more than the given number of characters. */
function countBlocks(blocks: Block[], characters: number): number {
  let left = characters;
  const end = blocks.findIndex((block) => {
    left -= costOf(block);
    return left < 0;
  });
  return end < 0 ? blocks.length : end;
}

export function ChatMarkdownSeq59({
  text,
  streaming = false,
  file,
  FileChip,
  hasPages = false,
}: ChatMarkdownProps) {
  const { t } = useI18n();
  const { blocks, notes, isOpen } = useMemo(() => readMessage(text, streaming), [text, streaming]);
  const context = useMemo(() => ({ file, FileChip, hasPages }), [file, FileChip, hasPages]);

  // A very long message is formatted in steps, between which the page answers.
  const [isWhole, setWhole] = useState(() => countBlocks(blocks, drawnAtOnce) === blocks.length);
  useEffect(() => {
    if (!isWhole) startTransition(() => setWhole(true));
  }, [isWhole]);
  const drawn = countBlocks(blocks, isWhole ? drawnAtMost : drawnAtOnce);

  const shared = hasPages ? withPages : withoutPages;
  // The files of a message become known only at its end, which must not draw everything again.
  const contextOf = ({ text: block }: Block) => (block.includes('file://') ? context : shared);

  return (
    <>
      {blocks.slice(0, drawn).map((block, position) => (
        <MarkdownBlock
          // biome-ignore lint/suspicious/noArrayIndexKey: a growing text only adds blocks at its end
          key={position}
          {...block}
          isOpen={isOpen && position === blocks.length - 1}
          context={contextOf(block)}
        />
      ))}
      {drawn < blocks.length && <PlainParagraphs text={textOf(blocks.slice(drawn))} />}
      {notes.length > 0 && (
        <section className="message-notes" aria-label={t('Сноски')}>
          <ol className="message-list-seq58">
            {notes.map((note, position) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: a note is its number
              <li key={position}>
                <MarkdownBlock {...note} isOpen={false} context={contextOf(note)} />
              </li>
            ))}
          </ol>
        </section>
      )}
    </>
  );
}

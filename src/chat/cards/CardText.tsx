import { useState } from 'react';
import { cutText } from '../../engine/shortenText';
import { ShowAllButton } from '../../shell/kit/ShowAllButton';

const limits = { values: 40, linesPerValue: 20, textPerValue: 1500 };

/** The engine begins the further lines of a value with "│ ", and each value with a new line. */
const valueBreak = /\n(?!│ )/;

function shortenValue(value: string): string {
  const lines = value.split('\n').slice(0, limits.linesPerValue).join('\n');
  const start = cutText(lines, limits.textPerValue);
  return start === value ? value : `${start} …`;
}

/**
 * Returns the beginning of each value on a card, so that a long one does not hide the others. A
 * short text is returned unchanged.
 */
function shortenCardText(text: string): string {
  const values = text.split(valueBreak);
  const shown = values.slice(0, limits.values).map(shortenValue);
  return [...shown, ...(values.length > limits.values ? ['…'] : [])].join('\n');
}

/** The text of a card. Nobody can agree to what they cannot read, so all of it can be shown. */
export function CardText({ text }: { text: string }) {
  const [isOpen, setOpen] = useState(false);
  const start = shortenCardText(text);
  const lines = (isOpen ? text : start).split('\n');
  return (
    <>
      <p className="server-card__text">
        {lines.length === 1
          ? lines
          : lines.map((line, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: the lines have no other identity
              <span key={index}>{`${line}\n`}</span>
            ))}
      </p>
      {start !== text && <ShowAllButton isOpen={isOpen} onChange={setOpen} />}
    </>
  );
}

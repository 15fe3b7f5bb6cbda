import { useState } from 'react';
import { ShowAllButton } from '../../shell/kit/ShowAllButton';
import { shortenCardText } from './shortenCardText';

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

import './ChangingWord.css';

interface ChangingWordProps {
  children: string;
  /** All words that may stand here. */
  words: readonly string[];
}

/** The word of a button that changes when it is pressed. It has room for the longest one, so that
 * nothing beside it moves. */
export const ChangingWord = ({ children, words }: ChangingWordProps) => (
  <span className="changing-word" data-words={words.join('\n')}>
    {children}
  </span>
);

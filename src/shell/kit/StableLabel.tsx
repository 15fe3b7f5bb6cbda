import './StableLabel.css';

interface StableLabelProps {
  children: string;
  /** All labels that can appear here. */
  labels: readonly string[];
}

/**
 * A button label that changes when the button is pressed. It reserves the width of the longest
 * label, so that nothing beside it moves.
 */
export const StableLabel = ({ children, labels }: StableLabelProps) => (
  <span className="changing-word" data-words={labels.join('\n')}>
    {children}
  </span>
);

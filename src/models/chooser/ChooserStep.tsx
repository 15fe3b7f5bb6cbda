import { type ReactNode, useId } from 'react';
import './ChooserStep.css';

interface ChooserStepProps {
  number: number;
  title: string;
  /** The current selection, shown beside the title. */
  about?: string;
  /** What the user still has to do before the selection takes effect. */
  missing?: string | false;
  children: (headingId: string) => ReactNode;
}

/** One numbered step of the model selection. */
export function ChooserStep({ number, title, about, missing, children }: ChooserStepProps) {
  const id = useId();
  return (
    <section className="model-step">
      <h3>
        <span className="model-step__number">{number}</span>
        <span id={id}>
          {title}
          {about && <span className="model-step__about"> · {about}</span>}
        </span>
      </h3>
      {missing && (
        <p className="model-step__note" role="status">
          {missing}
        </p>
      )}
      {children(id)}
    </section>
  );
}

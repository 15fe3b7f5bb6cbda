import { type ReactNode, useId } from 'react';
import './Step.css';

interface StepProps {
  number: number;
  title: string;
  /** What the step is about, where its title does not say it. */
  about?: string;
  /** What is still to be done before the choice holds. */
  missing?: string | false;
  children: (headingId: string) => ReactNode;
}

/** One of the questions that lead to a model. */
export function Step({ number, title, about, missing, children }: StepProps) {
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

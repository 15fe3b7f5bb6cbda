import type { ComponentProps } from 'react';
import { reveal } from './reveal';
import './Field.css';

/** The error text of a failed action. It scrolls into view when it appears. */
export const FormError = (props: ComponentProps<'p'>) => (
  <p ref={reveal} className="form-error" role="alert" {...props} />
);

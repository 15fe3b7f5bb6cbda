import type { ComponentProps } from 'react';
import { reveal } from './reveal';
import './Field.css';

/** Why something that the user wished did not happen: it comes into view wherever the reader is. */
export const FormError = (props: ComponentProps<'p'>) => (
  <p ref={reveal} className="form-error" role="alert" {...props} />
);

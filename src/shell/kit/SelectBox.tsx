import { ChevronDown } from 'lucide-react';
import type { ComponentProps } from 'react';
import './Field.css';
import './SelectBox.css';

/** A drop-down list. The class name belongs to the box that also contains the chevron. */
export function SelectBox({ className = '', ...rest }: ComponentProps<'select'>) {
  return (
    <span className={`mv4-select__box ${className}`.trim()}>
      <select {...rest} className="text-input" />
      <ChevronDown aria-hidden="true" />
    </span>
  );
}

import { ChevronDown } from 'lucide-react';
import type { ComponentProps } from 'react';
import './Field.css';
import './SelectBox.css';

interface SelectBoxProps extends ComponentProps<'select'> {
  /** The class of a small list in a toolbar, which does not look like a form field. */
  toolbarClass?: string;
}

/** A drop-down list. The class name belongs to the box that also contains the chevron. */
export function SelectBox({ className = '', toolbarClass, ...rest }: SelectBoxProps) {
  const boxClass = toolbarClass ? 'mv4-select__box is-small' : 'mv4-select__box';
  return (
    <span className={`${boxClass} ${className}`.trim()}>
      <select {...rest} className={toolbarClass ?? 'text-input'} />
      <ChevronDown aria-hidden="true" />
    </span>
  );
}

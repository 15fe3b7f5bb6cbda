/*
 * Wraps a native select so that an arrow icon can be drawn beside it, hidden from screen readers.
 */
import { ChevronDown } from 'lucide-react';
import type { ComponentProps } from 'react';
import '../../shell/kit/Field.css';
import './SelectBox.css';

/** A styled `<select>` for models. */
export function SelectBox(props: ComponentProps<'select'>) {
  // The props are spread last, so a `className` passed in replaces `text-input` instead of adding
  // to it.
  return (
    <span className="mv4-select__box">
      <select className="text-input" {...props} />
      <ChevronDown aria-hidden="true" />
    </span>
  );
}

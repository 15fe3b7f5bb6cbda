import { ChevronDown } from 'lucide-react';
import type { ComponentProps } from 'react';
import '../../shell/kit/Field.css';
import './SelectBox.css';

/** The list from which one model is taken, wherever there is room for one line only. */
export function SelectBox(props: ComponentProps<'select'>) {
  return (
    <span className="mv4-select__box">
      <select className="text-input" {...props} />
      <ChevronDown aria-hidden="true" />
    </span>
  );
}

import { Check } from 'lucide-react';

interface SelectedCheckProps {
  isOn: boolean;
  className?: string;
}

/**
 * The check mark of a selected option. It always takes up its space, so that no text moves when
 * it appears. It does not set `visibility: visible`, which would show it inside a hidden parent.
 */
export const SelectedCheck = ({ isOn, className }: SelectedCheckProps) => (
  <Check className={className} visibility={isOn ? undefined : 'hidden'} aria-hidden="true" />
);

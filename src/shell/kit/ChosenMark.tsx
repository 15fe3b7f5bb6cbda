import { Check } from 'lucide-react';

interface ChosenMarkProps {
  isOn: boolean;
  className?: string;
}

/** Marks what is chosen. Its room is always there, so that no words move when the mark comes. It shows
 * no earlier than what it stands in. */
export const ChosenMark = ({ isOn, className }: ChosenMarkProps) => (
  <Check className={className} visibility={isOn ? undefined : 'hidden'} aria-hidden="true" />
);

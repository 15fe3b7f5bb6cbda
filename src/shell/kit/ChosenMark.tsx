import { Check } from 'lucide-react';

interface ChosenMarkProps {
  isOn: boolean;
  className?: string;
}

/** Marks what is chosen. Its room is always there, so that no words move when the mark comes. */
export const ChosenMark = ({ isOn, className }: ChosenMarkProps) => (
  <Check className={className} visibility={isOn ? 'visible' : 'hidden'} aria-hidden="true" />
);

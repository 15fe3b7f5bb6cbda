import { ArrowLeft } from 'lucide-react';
import { Button } from '../../shell/kit/Button';

interface BackButtonProps {
  id?: string;
  label: string;
  onClick: () => void;
}

/** The heading of a view inside the model sheet. A click returns to the first view of the sheet. */
export function BackButton({ id, label, onClick }: BackButtonProps) {
  return (
    <Button id={id} variant="ghost" className="model-sheet__back" onClick={onClick}>
      <ArrowLeft aria-hidden="true" />
      {label}
    </Button>
  );
}

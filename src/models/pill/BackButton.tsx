import { ArrowLeft } from 'lucide-react';
import { Button } from '../../shell/kit/Button';

interface BackButtonProps {
  id?: string;
  label: string;
  onClick: () => void;
}

/** The title of an open view. It returns to the overview of the sheet. */
export function BackButton({ id, label, onClick }: BackButtonProps) {
  return (
    <Button id={id} variant="ghost" className="model-sheet__back" onClick={onClick}>
      <ArrowLeft aria-hidden="true" />
      {label}
    </Button>
  );
}

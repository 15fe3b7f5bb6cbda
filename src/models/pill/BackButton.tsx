import { ArrowLeft } from 'lucide-react';
import { Button } from '../../shell/kit/Button';

interface BackButtonProps {
  id?: string;
  label: string;
  onClick: () => void;
}

/** Names the part of a sheet that is open, and leads back to the whole. */
export function BackButton({ id, label, onClick }: BackButtonProps) {
  return (
    <Button id={id} variant="ghost" className="model-sheet__back" onClick={onClick}>
      <ArrowLeft aria-hidden="true" />
      {label}
    </Button>
  );
}

import { Button, type ButtonProps } from './Button';

interface IconButtonProps extends ButtonProps {
  /** What the button does: its name for screen readers and its tooltip. */
  label: string;
}

export function IconButton({ label, variant = 'ghost', title = label, ...rest }: IconButtonProps) {
  return <Button aria-label={label} title={title} variant={variant} size="icon" {...rest} />;
}

import { Button, type ButtonProps } from './Button';

interface IconButtonProps extends ButtonProps {
  /** What the button does. It is the accessible name and the tooltip. */
  label: string;
}

export function IconButton({ label, variant = 'ghost', title = label, ...rest }: IconButtonProps) {
  return <Button aria-label={label} title={title} variant={variant} size="icon" {...rest} />;
}

import { Button, type ButtonProps } from '../../../shell/kit/Button';
import { Spinner } from '../../../shell/kit/Spinner';
import type { ServerAction } from './useServerAction';

interface SaveButtonProps extends ButtonProps {
  kind: string;
  server: ServerAction;
  [mark: `data-${string}`]: string;
}

/** Shows a spinner while its own action runs, and is disabled while any action runs. */
export function SaveButton({ kind, server, disabled, children, ...rest }: SaveButtonProps) {
  const { running } = server.action;
  return (
    <Button size="sm" {...rest} disabled={disabled || running !== null}>
      {running === kind && <Spinner />}
      {children}
    </Button>
  );
}

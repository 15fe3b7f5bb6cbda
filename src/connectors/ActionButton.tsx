import { Button } from '../shell/kit/Button';
import { Spinner } from '../shell/kit/Spinner';
import type { SkillsMcp } from './useSkillsMcp';

interface ActionButtonProps {
  page: SkillsMcp;
  /** The button's text, and the name of the list entry for its accessible label. */
  label: string;
  name: string;
  /** The key that `page.busy` contains while this action runs. The button then shows a spinner. */
  action?: string;
  onClick: () => void;
}

/**
 * A button of a list entry. While any action of the page runs, all of these buttons are disabled.
 */
export function ActionButton({ page, label, name, action, onClick }: ActionButtonProps) {
  return (
    <Button
      size="sm"
      variant="ghost"
      disabled={page.busy !== null}
      aria-label={`${label}: ${name}`}
      onClick={onClick}
    >
      {action !== undefined && page.busy === action && <Spinner />}
      {label}
    </Button>
  );
}

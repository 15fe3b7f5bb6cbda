import { Button } from '../shell/kit/Button';
import { Spinner } from '../shell/kit/Spinner';
import type { SkillsMcp } from './useSkillsMcp';

interface ActionButtonProps {
  page: SkillsMcp;
  /** What it does, and to which entry of the list. */
  verb: string;
  name: string;
  /** Its own key among the actions; it turns while that one runs. */
  action?: string;
  onClick: () => void;
}

/** A button of an entry. All of them rest while something runs. */
export function ActionButton({ page, verb, name, action, onClick }: ActionButtonProps) {
  return (
    <Button
      size="sm"
      variant="ghost"
      disabled={page.busy !== null}
      aria-label={`${verb}: ${name}`}
      onClick={onClick}
    >
      {action !== undefined && page.busy === action && <Spinner />}
      {verb}
    </Button>
  );
}

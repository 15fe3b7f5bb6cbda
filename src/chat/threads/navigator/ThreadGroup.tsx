import { ChevronDown, ChevronRight } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { Thread } from '../../../engine/records/types';

interface ThreadGroupProps {
  title: ReactNode;
  threads: Thread[];
  renderThread: (thread: Thread) => ReactNode;
  className?: string;
}

/** Threads under a heading; nothing when there are none. */
export function ThreadGroup({ title, threads, renderThread, className = '' }: ThreadGroupProps) {
  if (threads.length === 0) return null;
  return (
    <section className={`thread-nav-group ${className}`.trim()}>
      <h3 className="thread-nav-group__title">{title}</h3>
      {threads.map(renderThread)}
    </section>
  );
}

interface FoldingGroupProps extends ThreadGroupProps {
  icon?: ReactNode;
  isOpenAtFirst?: boolean;
}

/** Threads that can be put out of sight. It shows also when there are none. */
export function FoldingGroup({
  icon,
  title,
  threads,
  renderThread,
  isOpenAtFirst = false,
}: FoldingGroupProps) {
  const [isOpen, setIsOpen] = useState(isOpenAtFirst);
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  return (
    <section className="thread-nav-group">
      <h3>
        <button
          type="button"
          className="thread-nav-group__title"
          aria-expanded={isOpen}
          onClick={() => setIsOpen(!isOpen)}
        >
          <Chevron size={14} aria-hidden="true" />
          {icon}
          <span>{title}</span>
          <span className="thread-nav-group__count">{threads.length}</span>
        </button>
      </h3>
      {isOpen && threads.map(renderThread)}
    </section>
  );
}

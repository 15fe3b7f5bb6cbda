/*
 * Draws headed lists of threads, either fixed or collapsible, and leaves the look of a row to the
 * caller's renderThread.
 */
import { ChevronDown, ChevronRight } from 'lucide-react';
import { type ReactNode, useState } from 'react';
import type { Thread } from '../../../engine/records/types';

interface ThreadGroupProps {
  title: ReactNode;
  threads: Thread[];
  /**
   * Handed straight to map, so the returned element has to carry its own key.
   */
  renderThread: (thread: Thread) => ReactNode;
  className?: string;
}

/** A group of threads with a heading. Hidden if it is empty. */
export function ThreadGroup({ title, threads, renderThread, className = '' }: ThreadGroupProps) {
  if (threads.length === 0) return null;
  return (
    <section className={`thread-nav-group ${className}`.trim()}>
      <h3 className="thread-nav-group__title">{title}</h3>
      {threads.map(renderThread)}
    </section>
  );
}

interface CollapsibleGroupProps extends ThreadGroupProps {
  icon?: ReactNode;
  isInitiallyOpen?: boolean;
}

/** A group that can be collapsed. Also shown if it is empty. */
export function CollapsibleGroup({
  icon,
  title,
  threads,
  renderThread,
  isInitiallyOpen = false,
}: CollapsibleGroupProps) {
  // The prop sets just the first state; changing it later neither opens nor closes a mounted
  // group.
  const [isOpen, setIsOpen] = useState(isInitiallyOpen);
  // Held under a capitalised name because JSX would read a lowercase one as an HTML tag.
  const Chevron = isOpen ? ChevronDown : ChevronRight;
  // Collapsing removes the rows from the page, so any state inside them is lost, while the count
  // in the heading stays visible.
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

/*
 * Frames a profile section and ties it to its heading through a generated id, which stays unique
 * with several sections on the page.
 */
import { type ReactNode, useId } from 'react';

interface ProfileSectionProps {
  title: string;
  action?: ReactNode;
  children: ReactNode;
}

export function ProfileSection({ title, action, children }: ProfileSectionProps) {
  const id = useId();
  return (
    <section className="bot-profile-section" aria-labelledby={id}>
      <header>
        <h3 id={id}>{title}</h3>
        {action}
      </header>
      {children}
    </section>
  );
}

/*
 * Lays out a settings card as a `<section>`: header, optional `about` paragraph, then the
 * children.
 */
import type { ComponentProps, ReactNode } from 'react';
import './AdvancedCard.css';

interface AdvancedCardProps extends ComponentProps<'section'> {
  eyebrow: string;
  heading: string;
  icon?: ReactNode;
  about?: string;
}

/** A settings card that is only shown in the advanced mode. */
export function AdvancedCard({
  eyebrow,
  heading,
  icon,
  about,
  children,
  ...rest
}: AdvancedCardProps) {
  // `rest` is spread after `className`, so a `className` from the caller replaces these classes
  // instead of adding to them.
  return (
    <section className="settings-card surface-card advanced-card" {...rest}>
      <header className="settings-card__head">
        <span className="eyebrow">{eyebrow}</span>
        <h3>{heading}</h3>
        {icon}
      </header>
      {about && <p>{about}</p>}
      {children}
    </section>
  );
}

import type { LucideIcon } from 'lucide-react';
import { type ComponentProps, type ReactNode, useId } from 'react';
import { Button, type ButtonProps } from '../../shell/kit/Button';
import { Pill, type PillTone } from '../../shell/kit/Pill';
import { Spinner } from '../../shell/kit/Spinner';
import { useJustChanged } from '../../shell/kit/useJustChanged';
import { CardText } from './CardText';
import './cards.css';

interface CardFrameProps extends ComponentProps<'div'> {
  icon: LucideIcon;
  heading: string;
  text?: string;
  badge?: ReactNode;
}

/** The frame of a card that a bot shows to the user: heading, text and controls. */
export function CardFrame({
  icon: Icon,
  heading,
  text,
  badge,
  className = '',
  children,
  ...rest
}: CardFrameProps) {
  const headingId = useId();
  const isNew = useJustChanged(true, false);
  return (
    // biome-ignore lint/a11y/useSemanticElements: a `fieldset` is a part of one form, and a card can contain several forms
    <div
      {...rest}
      role="group"
      className={`server-card ${className}`.trim()}
      aria-labelledby={headingId}
      tabIndex={-1}
      data-new={isNew}
    >
      <div className="server-card__head">
        <Icon aria-hidden="true" />
        <h2 id={headingId}>{heading}</h2>
      </div>
      {text && <CardText text={text} />}
      {badge && <p className="server-card__badge">{badge}</p>}
      {children}
    </div>
  );
}

/** A button that keeps its size while it shows a spinner. */
export function CardButton({
  isPressed,
  className = '',
  children,
  ...rest
}: ButtonProps & { isPressed: boolean }) {
  return (
    <Button {...rest} className={`${className} ${isPressed ? 'is-pressed' : ''}`.trim()}>
      {isPressed && <Spinner />}
      <span>{children}</span>
    </Button>
  );
}

export function CardState({ tone, children, ...rest }: ComponentProps<'p'> & { tone: PillTone }) {
  return (
    <p {...rest} className="server-card__state">
      <Pill tone={tone}>{children}</Pill>
    </p>
  );
}

export function CardError({ children, ...rest }: ComponentProps<'p'>) {
  if (!children) return null;
  return (
    <p {...rest} className="server-card__error" role="alert">
      {children}
    </p>
  );
}

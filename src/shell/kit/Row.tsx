import { type ComponentProps, type ElementType, type ReactNode, useId } from 'react';
import { Spinner } from './Spinner';
import './Row.css';

interface RowProps {
  /** A face or an icon. */
  mark?: ReactNode;
  /** A name stands in `<strong>` or a heading, everything else is plain. */
  title: ReactNode;
  /** Stands behind the title; a time goes to the far end of the line. */
  aside?: ReactNode;
  note?: ReactNode;
  /** A third line, the quietest. */
  facts?: ReactNode;
  /** Belongs to what is pressed: a value, a chevron. */
  end?: ReactNode;
  /** Controls of their own, beside what is pressed. */
  actions?: ReactNode;
  /** Where there is a mouse, the controls show only for the row that is pointed at. */
  hidesActions?: boolean;
  /** Stands below: controls that need the width, or what one of them has opened. */
  children?: ReactNode;
  /** Makes the row a button, or a link when it has an `href`. */
  press?: ComponentProps<'button'> | ComponentProps<'a'>;
  isSelected?: boolean;
  /** Shows that it works on something; it cannot be pressed meanwhile. */
  isBusy?: boolean;
  /** Texts may take three lines. Others end where their line does. */
  isLong?: boolean;
  /** For lists of hundreds, whose rows are low. */
  isLow?: boolean;
  as?: 'div' | 'li' | 'article';
  className?: string;
}

const join = (...names: unknown[]) => names.filter(Boolean).join(' ');

/**
 * An entry of a list: a picture, a title, what else there is to say, and what can be done. Its
 * `data-` attributes go to the whole row, those in `press` to the part that is pressed. Rows with
 * lines between them stand in an element of the class `rows`.
 */
export function Row({
  mark,
  title,
  aside,
  note,
  facts,
  end,
  actions,
  hidesActions,
  children,
  press,
  isSelected,
  isBusy,
  isLong,
  isLow,
  as,
  className,
  ...marks
}: RowProps) {
  const titleId = useId();
  const isLink = press && 'href' in press;
  const Main = (isLink ? 'a' : press ? 'button' : 'div') as ElementType;
  // A button holds no blocks, and a heading stands in no line.
  const Part = press ? 'span' : 'div';
  const row = join(
    'row',
    press && 'row--press',
    hidesActions && 'row--hides',
    isLong && 'row--long',
    isLow && 'row--low',
    // Screens and tests know either name.
    isSelected && 'is-selected is-active',
    className,
  );
  const isWhole = !as && !actions && !children;
  const main = (
    <Main
      {...(isWhole && marks)}
      {...(press && !isLink && { type: 'button' })}
      aria-current={isSelected ? 'page' : undefined}
      {...press}
      {...(isBusy && { 'aria-busy': true, disabled: true })}
      className={join('row__main', press?.className, isWhole && row)}
    >
      {mark}
      <Part className="row__words">
        <Part className="row__line">
          <Part id={titleId} className="row__title">
            {title}
          </Part>
          {aside}
        </Part>
        {note && <Part className="row__note">{note}</Part>}
        {facts && <small className="row__facts">{facts}</small>}
      </Part>
      {isBusy ? <Spinner /> : end}
    </Main>
  );
  if (isWhole) return main;
  const Frame = as ?? 'div';
  // Equal buttons of several rows are told apart by the title.
  const part = (name: string, content: ReactNode) =>
    content && (
      // biome-ignore lint/a11y/useSemanticElements: a fieldset would bring a form of its own
      <div role="group" aria-labelledby={titleId} className={name}>
        {content}
      </div>
    );
  return (
    <Frame className={row} {...marks}>
      {main}
      {part('row__actions', actions)}
      {part('row__below', children)}
    </Frame>
  );
}

interface RowTimeProps {
  at: number;
  format: (at: number) => string;
  className?: string;
}

/** When something last happened; nothing for 0, which nobody knows. */
export function RowTime({ at, format, className }: RowTimeProps) {
  if (at <= 0) return null;
  return (
    <time className={className} dateTime={new Date(at).toISOString()}>
      {format(at)}
    </time>
  );
}

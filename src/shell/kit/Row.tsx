import { type ComponentProps, type ElementType, type ReactNode, useId } from 'react';
import { isUsableTime } from '../../i18n/isUsableTime';
import { Spinner } from './Spinner';
import './Row.css';

interface RowProps {
  /** An avatar or an icon. */
  mark?: ReactNode;
  /** Put names into `<strong>` or a heading. */
  title: ReactNode;
  /** Content behind the title. A time moves to the end of the line. */
  aside?: ReactNode;
  note?: ReactNode;
  /** A third line in a less prominent style. */
  facts?: ReactNode;
  /** Content at the end of the clickable part, such as a value or an arrow. */
  end?: ReactNode;
  /** Separate controls beside the clickable part. */
  actions?: ReactNode;
  /** With a mouse, the controls are only visible while the pointer is over the row. */
  hidesActions?: boolean;
  /** Content below the row, such as wide controls or an opened form. */
  children?: ReactNode;
  /** Makes the row a button, or a link if there is an `href`. */
  press?: ComponentProps<'button'> | ComponentProps<'a'>;
  isSelected?: boolean;
  /** Shows a spinner and disables the row. */
  isBusy?: boolean;
  /** Texts may have three lines. In other rows they are cut off after one line. */
  isMultiline?: boolean;
  /** Reduces the height, for lists with hundreds of rows. */
  isCompact?: boolean;
  as?: 'div' | 'li' | 'article';
  className?: string;
}

const joinClassNames = (...names: unknown[]) => names.filter(Boolean).join(' ');

/**
 * A list entry with an icon, a title, more texts and controls. Its `data-` attributes are set on
 * the whole row, those in `press` on the clickable part. An element of the class `rows` draws
 * lines between its rows.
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
  isMultiline,
  isCompact,
  as,
  className,
  ...marks
}: RowProps) {
  const titleId = useId();
  const isLink = press && 'href' in press;
  const Main = (isLink ? 'a' : press ? 'button' : 'div') as ElementType;
  // A button must not contain block elements, and a heading must not be inside an inline element.
  const Part = press ? 'span' : 'div';
  const row = joinClassNames(
    'row',
    press && 'row--press',
    hidesActions && 'row--hides',
    isMultiline && 'row--long',
    isCompact && 'row--low',
    // Screens and tests use both class names.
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
      className={joinClassNames('row__main', press?.className, isWhole && row)}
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
  // Names the group after the title of the row, so that screen readers say which row its buttons
  // belong to.
  const part = (name: string, content: ReactNode) =>
    content && (
      // biome-ignore lint/a11y/useSemanticElements: browsers give a `fieldset` a layout of its own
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

/** A time, such as that of the last activity. Nothing is shown if it is unknown or impossible. */
export function RowTime({ at, format, className }: RowTimeProps) {
  if (at === 0 || !isUsableTime(at)) return null;
  return (
    <time className={className} dateTime={new Date(at).toISOString()}>
      {format(at)}
    </time>
  );
}

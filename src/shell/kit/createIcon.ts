/*
 * Turns icon data into a React component that draws an SVG. The class names are computed once per
 * icon, and the rest is built on each render from the props.
 */
import { createElement, type ReactNode, type SVGProps } from 'react';

interface IconData {
  name: string;
  aliases?: string[];
  node: [tag: string, attributes: Record<string, string>][];
}

interface IconProps extends SVGProps<SVGSVGElement> {
  size?: string | number;
  children?: ReactNode;
}

/**
 * An `undefined` label does not count as a name, so such an icon stays hidden from screen readers.
 */
const isNamed = (props: object) =>
  Object.entries(props).some(
    ([name, value]) => value != null && /^(?:aria-|role$|title$)/.test(name),
  );

/**
 * Creates the components of the icon library. The build uses this function in place of the
 * library's own.
 */
export default function createIcon({ name, aliases = [], node }: IconData) {
  // The name `a` with the alias `b` gives `lucide lucide-a lucide-b`.
  const names = ['lucide', ...[name, ...aliases].map((iconName) => `lucide-${iconName}`)].join(' ');
  // `rest` is spread last, so a caller's `fill` or `aria-hidden` replaces the default. `className`
  // is taken out of it, because it must be added to the icon's names, not replace them.
  return ({
    size = 24,
    color = 'currentColor',
    strokeWidth = 2,
    className,
    children,
    ...rest
  }: IconProps) =>
    createElement(
      'svg',
      {
        xmlns: 'http://www.w3.org/2000/svg',
        width: size,
        height: size,
        viewBox: '0 0 24 24',
        fill: 'none',
        stroke: color,
        strokeWidth,
        strokeLinecap: 'round',
        strokeLinejoin: 'round',
        className: className ? `${names} ${className}` : names,
        'aria-hidden': isNamed(rest) ? undefined : true,
        ...rest,
      },
      ...node.map(([tag, attributes]) => createElement(tag, attributes)),
      children,
    );
}

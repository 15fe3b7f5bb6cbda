/*
 * Renders a link in one of three looks and turns it into a download if the address ends in `.pkg`
 * or `.dmg`.
 */
import type { ComponentProps } from 'react';

interface BridgeLinkProps extends ComponentProps<'a'> {
  href: string;
  look?: 'primary' | 'secondary' | 'quiet';
}

const looks = {
  primary: 'button button--primary button--sm',
  secondary: 'button button--secondary button--sm',
  quiet: 'bridge-link',
};

/** Leads into the bridge app, or fetches an installer of it. */
export function BridgeLink({ href, look = 'secondary', ...rest }: BridgeLinkProps) {
  const [, ending] = /\.(pkg|dmg)$/i.exec(href) ?? [];
  const download = ending && {
    download: `Tolva-Bridge-macOS.${ending.toLowerCase()}`,
    rel: 'noopener noreferrer',
  };
  // `href` and `className` come last, so passed props cannot replace them.
  return <a {...rest} {...download} href={href} className={looks[look]} />;
}

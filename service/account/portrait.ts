import type { ServiceContext } from '../context';
import { escapeHtml } from '../pages/page';
import type { Account } from '../record';

/** Dark enough for white letters. */
const COLOURS = ['#2f5fb3', '#8a3f9e', '#1f7a5c', '#a8471f', '#5b51b8', '#9b2f56', '#33707f', '#6d6320'];

/** Where clients find a person's picture. */
export const portraitAddress = ({ addresses }: ServiceContext, userId: string) => `${addresses.portraits}/${userId}.svg`;

/** The person's initials on a colour of their own, as an SVG picture. */
export function portrait({ id, nickname }: Account): string {
  const initials = nickname
    .trim()
    .split(/\s+/)
    .slice(0, 2)
    .map((word) => [...word][0] ?? '')
    .join('')
    .toUpperCase();
  const colour = COLOURS[Number(id.slice(-4)) % COLOURS.length];
  return `<svg xmlns="http://www.w3.org/2000/svg" width="160" height="160" viewBox="0 0 160 160">
<rect width="160" height="160" fill="${colour}"/>
<text x="80" y="82" fill="#fff" font-family="system-ui, sans-serif" font-size="64"
 text-anchor="middle" dominant-baseline="central">${escapeHtml(initials)}</text>
</svg>`;
}

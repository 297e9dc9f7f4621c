import type { Quality } from '../types';

/** What a page tells a peer of its two pictures, camera and screen: those it sends, and those it wants to have. */
export interface State {
  sends: readonly [boolean, boolean];
  wants: readonly [Quality, Quality];
}

/**
 * What travels over the line. The page with the smaller uid calls; the other one may ask for it. An answer bears the number
 * of its offer, because earlier ones may come late.
 */
export type Signal =
  | { kind: 'offer' | 'answer'; round: number; sdp: string; state: State }
  | { kind: 'candidate'; candidate: RTCIceCandidateInit }
  | { kind: 'ask' };

const QUALITIES: readonly unknown[] = ['none', 'low', 'high'] satisfies Quality[];

/** A peer may send anything. */
export function readState(value: unknown): State {
  const { sends, wants } = value as Record<keyof State, unknown[]>;
  const quality = (wanted: unknown) => (QUALITIES.includes(wanted) ? (wanted as Quality) : 'low');
  return { sends: [sends[0] === true, sends[1] === true], wants: [quality(wants[0]), quality(wants[1])] };
}

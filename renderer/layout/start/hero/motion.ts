/*
 * Gives the angles of the hero and the strength of its burst as functions of time alone. Turn and
 * nod share a cycle of 6.2 seconds, 4.8 of rocking and 1.4 of spinning, and have to meet at both
 * joints. The burst counts from its own start.
 */
import { easeInOutCubic, easeOutCubic, smooth01 } from "./numbers";

/* The figure rocks, swings further and further, turns once around, and begins again. Seconds and radians. */
const WOBBLE_TOTAL = 4.8;
const SPIN_DURATION = 1.4;
const HERO_CYCLE = WOBBLE_TOTAL + SPIN_DURATION;
const WOBBLE_LAND = 0.5;
const WOBBLE_CALM = 0.32;
const WOBBLE_LAUNCH = 0.62;
/**
 * Odd, so that the rocking ends on the negative side, where the spin takes over.
 */
const HALF_ROCKS = 5;
const TILT_BASE = -0.26;
const TILT_SWAY = 0.12;
const TILT_SPEED = 0.21;
const NOD_AMP = 0.14;

const BURST_OUT = 0.45;
const BURST_HOLD = 0.2;
const BURST_BACK = 1.15;
export const BURST_TOTAL = BURST_OUT + BURST_HOLD + BURST_BACK;

/**
 * The second remainder serves negative times: -1 becomes 5.2.
 */
const placeInCycle = (t: number) => ((t % HERO_CYCLE) + HERO_CYCLE) % HERO_CYCLE;

/** The turn about the vertical axis. */
export function heroPhi(t: number): number {
  const u = placeInCycle(t);
  if (u < WOBBLE_TOTAL) {
    // Goes from 0 to 2: the swing calms from 0.5 to 0.32 up to the middle, then grows to 0.62.
    const half = (2 * u) / WOBBLE_TOTAL;
    const amplitude =
      WOBBLE_CALM +
      (WOBBLE_LAND - WOBBLE_CALM) * smooth01(1 - half) +
      (WOBBLE_LAUNCH - WOBBLE_CALM) * smooth01(half - 1);
    return amplitude * Math.cos((HALF_ROCKS * Math.PI * u) / WOBBLE_TOTAL);
  }
  // Leads from -0.62 to a full turn plus 0.5, the angle at which the next cycle begins.
  const turn = 2 * Math.PI + WOBBLE_LAND + WOBBLE_LAUNCH;
  return -WOBBLE_LAUNCH + turn * easeInOutCubic((u - WOBBLE_TOTAL) / SPIN_DURATION);
}

function heroNod(t: number): number {
  const u = placeInCycle(t);
  const phase =
    u < WOBBLE_TOTAL
      ? (HALF_ROCKS * u) / WOBBLE_TOTAL
      : HALF_ROCKS + (u - WOBBLE_TOTAL) / SPIN_DURATION;
  // The phase reaches 5 after the rocking and 6 after the spin, where the sine is zero as at the
  // start.
  return NOD_AMP * Math.sin(Math.PI * phase);
}

export const heroTilt = (t: number) =>
  TILT_BASE + TILT_SWAY * Math.sin(TILT_SPEED * t) + heroNod(t);

/** How far the cells of the figure are from their places, from 0 to 1. */
export function burstEnvelope(s: number): number {
  if (s <= 0 || s >= BURST_TOTAL) return 0;
  if (s < BURST_OUT) return easeOutCubic(s / BURST_OUT);
  if (s < BURST_OUT + BURST_HOLD) return 1;
  return 1 - easeInOutCubic((s - BURST_OUT - BURST_HOLD) / BURST_BACK);
}

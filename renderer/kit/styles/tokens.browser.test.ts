/*
 * Measures the contrast of the colour tokens as the browser resolves them.
 */
import { expect, test } from "vitest";
import { blend, contrastRatio } from "../../theme/colour/operations";
import "./tokens.css";

const canon = (name: string) =>
  getComputedStyle(document.documentElement).getPropertyValue(`--charte-canon-${name}`);

const tones = ["neutral", "success", "warning", "critical", "info", "skipped"].map(
  (tone) => `tone-${tone}`,
);

// The table is built while tests are collected, so the stylesheet must already be loaded. Tones
// are checked on the plain background and on one tinted with themselves.
test.each([
  ...["fg", "text-muted", "text-faint", ...tones].map((name) => [name, canon("bg")] as const),
  ...tones.map((name) => [name, blend(canon(name), canon("bg"), 0.11)] as const),
  ["on-accent", canon("accent")] as const,
])("%s is readable on %s", (name, ground) => {
  expect(contrastRatio(canon(name), ground)).toBeGreaterThanOrEqual(4.5);
});

/*
 * Checks the inline styles that cards and tags end up with, and the data attributes of a tag.
 */
import { expect, test } from "vitest";
import { TolvoTag } from "../tag/tag";
import { show } from "../testing";
import { Card } from "./card";

/**
 * Gives null without a style attribute but undefined without an element, so a card that wasn't
 * drawn can't pass for a plain one.
 */
const styleOf = (host: Element) => host.firstElementChild?.getAttribute("style");

test("a card adds the accent of its variant to any style", () => {
  const accent = "--card-accent: var(--icon-critical-base);";
  expect(styleOf(show(() => <Card variant="error" style={{ color: "red" }} />))).toBe(
    `color: red; ${accent}`,
  );
  // Solid hands a string to the browser as `cssText`, which comes back in the same form as the
  // object.
  expect(styleOf(show(() => <Card variant="error" style="color: red" />))).toBe(
    `color: red; ${accent}`,
  );
  expect(styleOf(show(() => <Card />))).toBeNull();
});

test("a tag is neutral without a tone, and planned work gives way to a caller's colour", () => {
  const neutral = show(() => <TolvoTag>Brouillon</TolvoTag>).firstElementChild;
  expect(neutral instanceof HTMLElement && { ...neutral.dataset }).toEqual({
    tone: "neutral",
    size: "small",
  });
  const planned = show(() => <TolvoTag variant="planned" style={{ color: "red" }} />);
  expect(styleOf(planned)).toBe("color: red; background: var(--charte-canon-surface);");
});

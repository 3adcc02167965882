/*
 * Draws the kit's buttons in a browser and checks the data attributes they carry, the icon size
 * derived from the button's, their keyboard and focus behaviour, and their measures once styles
 * apply. Queries run on what `show` returns or, for roles, on the whole page.
 */
import type { JSX } from "solid-js";
import { expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../testing";
import { Button } from "./button";
import { IconButton } from "./icon-button";
import { IconButtonV2 } from "./icon-button-v2";
import { TolvoButton } from "./tolvo-button";

/**
 * Name, element and the whole dataset expected. A canon button has no `data-component`, and writes
 * `data-size` for small alone, so a large one shows just its variant.
 */
const cases: [string, () => JSX.Element, Record<string, string>][] = [
  [
    "button",
    () => <Button>A</Button>,
    { component: "button", variant: "secondary", size: "normal" },
  ],
  [
    "button with a tone and an icon",
    () => <Button tone="critical" icon="trash" />,
    { component: "button", variant: "secondary", size: "normal", tone: "critical", icon: "trash" },
  ],
  [
    "icon button",
    () => <IconButton icon="close" />,
    { component: "icon-button", variant: "secondary", size: "normal", icon: "close" },
  ],
  [
    "title bar button",
    () => <IconButtonV2 icon="+" state="pressed" />,
    { component: "icon-button-v2", variant: "neutral", size: "normal", state: "pressed" },
  ],
  ["canon button", () => <TolvoButton size="large" />, { variant: "secondary" }],
  [
    "small canon button",
    () => <TolvoButton size="small" variant="ghost" />,
    { variant: "ghost", size: "compact" },
  ],
];

test.each(cases)("the %s says what it is", (_, element, attributes) => {
  // With `?? {}` a missing button fails on the comparison instead of throwing here. The spread
  // makes a plain object of the dataset, and an attribute too many fails as well.
  const { dataset } = show(element).querySelector("button") ?? {};
  expect({ ...dataset }).toEqual(attributes);
});

// Button size, icon size asked for, icon size drawn: an explicit one wins, so large with small
// gives small.
test.each([
  ["small", undefined, "small"],
  ["large", undefined, "normal"],
  ["large", "small", "small"],
] as const)("an icon button of size %s, asked for %s, has a %s icon", (size, iconSize, drawn) => {
  const host = show(() => <IconButton icon="edit" size={size} iconSize={iconSize} />);
  expect(host.querySelector<HTMLElement>("[data-component=icon]")?.dataset.size).toBe(drawn);
});

test("buttons answer to the keyboard, show their focus, and never submit by themselves", async () => {
  const onClick = vi.fn();
  // `preventDefault` keeps an unwanted submit from navigating away before it can be counted.
  const onSubmit = vi.fn((event: Event) => event.preventDefault());
  show(() => (
    <form onSubmit={onSubmit}>
      <Button onClick={onClick}>Un</Button>
      <IconButton icon="edit" aria-label="Deux" onClick={onClick} />
      <TolvoButton onClick={onClick}>Trois</TolvoButton>
    </form>
  ));

  // One Tab for each button, in document order, and one Enter, hence three clicks in the end.
  for (const name of ["Un", "Deux", "Trois"]) {
    await userEvent.keyboard("{Tab}");
    const button = page.getByRole("button", { name });
    await expect.element(button).toHaveFocus();
    // The focus ring is a box shadow, recognised by its 3px length.
    expect(getComputedStyle(button.element()).boxShadow).toContain("3px");
    await userEvent.keyboard("{Enter}");
  }
  expect(onClick).toHaveBeenCalledTimes(3);
  // A native button in a form submits it unless its type says otherwise.
  expect(onSubmit).not.toHaveBeenCalled();
});

// `data-state` is no prop of the component: it reaches the element through `rest`, and the
// stylesheet acts on it.
test("a canon button told to look disabled lets the pointer through", () => {
  const host = show(() => <TolvoButton data-state="disabled">Enregistrer</TolvoButton>);
  const button = host.querySelector("button");
  expect(button && getComputedStyle(button).pointerEvents).toBe("none");
});

// Aligned on the baseline, a button whose text sat higher or lower would be shifted, so equal tops
// and heights prove both.
test("buttons of one size stand on one line, with or without an icon", () => {
  const row = show(() => (
    <div style={{ display: "flex", "align-items": "baseline" }}>
      <Button size="large">Annuler</Button>
      <Button size="large" icon="check">
        Enregistrer
      </Button>
      <IconButton size="large" icon="trash" />
    </div>
  ));
  const places = [...row.querySelectorAll("button")].map((button) => {
    const { top, height } = button.getBoundingClientRect();
    return [top, height];
  });
  expect(places).toEqual([places[0], places[0], places[0]]);
});

test.each([
  ["button", Button],
  ["canon button", TolvoButton],
])("in a narrow dialog, a long label stays inside its %s", (_, Sample) => {
  const host = show(() => (
    <div style={{ width: "180px" }}>
      <Sample size="large" icon="download">
        Télécharger la déclaration de résultat de l’exercice 2026
      </Sample>
    </div>
  ));
  // The first div within the host is the pane of 180 pixels.
  const [pane, button] = [host.querySelector("div"), host.querySelector("button")];
  // A scroll width above 180 would mean that the button sticks out of the pane; the next two
  // checks look for text that spills out of the button.
  expect(pane?.scrollWidth).toBe(180);
  expect(button?.scrollWidth).toBeLessThanOrEqual(button?.clientWidth ?? 0);
  expect(button?.scrollHeight).toBeLessThanOrEqual(button?.clientHeight ?? 0);
});

/*
 * Checks the text fields in a real browser: naming and errors, copying, growth, focus, and where
 * the caret stands after a click. The caret tests type right after clicking and read the resulting
 * value, because the position of the new figure shows what was selected. Each test mounts its own
 * fields through `show`; spies and fake timers are undone after each one.
 */
import { createSignal } from "solid-js";
import { afterEach, expect, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../testing";
import { InlineInput } from "./inline-input";
import { TextField } from "./text-field";
import { TolvoNumberInput, TolvoTextInput } from "./tolvo-text-input";

const textbox = page.getByRole("textbox");

afterEach(() => {
  vi.restoreAllMocks();
  vi.useRealTimers();
});

test("a field is named by its label, described by its help, and tells its error when invalid", async () => {
  const [state, setState] = createSignal<"valid" | "invalid">("valid");
  show(() => (
    <TextField
      label="SIREN"
      hideLabel
      description="Neuf chiffres"
      error="Trop court"
      validationState={state()}
    />
  ));
  const field = page.getByRole("textbox", { name: "SIREN" });
  await expect.element(field).toHaveAccessibleDescription("Neuf chiffres");
  await expect.element(page.getByText("Trop court")).not.toBeInTheDocument();

  setState("invalid");
  await expect.element(field).toBeInvalid();
  await expect.element(page.getByText("Trop court")).toBeVisible();
});

test("a click on the button copies once; the button says so for two seconds after the first copy", async () => {
  const write = vi.spyOn(navigator.clipboard, "writeText").mockResolvedValue();
  show(() => (
    <TextField label="Lien" value="https://exemple.fr" readOnly copyable copyKind="link" />
  ));
  // Only `setTimeout` is faked, and only once the field is drawn: promises still settle by
  // themselves, while the two seconds pass on command.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
  const button = page.getByRole("button").element();
  const click = async (element: Element) => {
    element.dispatchEvent(new MouseEvent("click", { bubbles: true }));
    // Gives way to waiting promises, so that the field gets past its awaited clipboard write
    // before the next check.
    await Promise.resolve();
  };

  expect(button).toHaveAccessibleName("Copy link");
  await click(button);
  expect(button).toHaveAccessibleName("Copied");
  expect(write.mock.calls).toEqual([["https://exemple.fr"]]);

  vi.advanceTimersByTime(1_000);
  // The handler sits on the root of the field, so a click on the text copies as one on the button
  // does.
  await click(textbox.element());
  expect(write).toHaveBeenCalledTimes(2);
  // The second copy doesn't prolong the sign: copies at 0 and 1,000 ms, and the name is back at
  // 2,000 ms, when the timer of the first one fires.
  vi.advanceTimersByTime(1_000);
  expect(button).toHaveAccessibleName("Copy link");
});

test("a refused copy is not called a copy", async () => {
  const write = vi.spyOn(navigator.clipboard, "writeText").mockRejectedValue(new Error("refused"));
  show(() => <TextField label="Clé" copyable />);

  await userEvent.click(textbox);
  // The write is tried even with neither `value` nor `defaultValue`; the refusal then ends it
  // before the button changes.
  expect(write).toHaveBeenCalledWith("");
  await expect.element(page.getByRole("button")).toHaveAccessibleName("Copy to clipboard");
});

test("a multi-line field grows with its text", async () => {
  show(() => <TextField label="Note" multiline />);
  const height = () => textbox.element().getBoundingClientRect().height;
  const before = height();

  await userEvent.type(textbox, "un{Enter}deux{Enter}trois");
  // Three lines against one. The factor is two, not three, because padding around the text doesn't
  // grow with it; the wait allows for a resize that comes after the typing.
  await vi.waitFor(() => expect(height()).toBeGreaterThan(before * 2));
});

test("the frame around a value and its unit shows the focus, and gives way to a caller's class", async () => {
  const events: string[] = [];
  const host = show(() => (
    <div style={{ width: "600px" }}>
      <TolvoNumberInput
        aria-label="Montant"
        unit="€"
        align="right"
        type="number"
        onFocus={() => events.push("focus")}
        onBlur={() => events.push("blur")}
      />
      <TolvoTextInput aria-label="Libre" unit="%" class="w" style="width: 9px" />
    </div>
  ));
  const [frame, free] = host.querySelectorAll<HTMLElement>(".tolvo-canon-textfield");
  const amount = page.getByRole("textbox", { name: "Montant" });

  // 36 × 4.45 = 160.2 px, less than the 600 px around it, so `min(100%, …)` takes the calculated
  // width.
  expect(frame?.getBoundingClientRect().width).toBeCloseTo(36 * 4.45, 1);
  // A class from the caller switches off the frame's own placement, and a `style` given as a
  // string isn't merged, so nothing is left to write.
  expect(free?.getAttribute("style")).toBeFalsy();
  await expect.element(amount).toHaveAttribute("inputmode", "decimal");

  await userEvent.keyboard("{Tab}12,50");
  // The comma survives because the number input sets `type="text"` after the caller's properties,
  // which overrides the "number" given above.
  await expect.element(amount).toHaveValue("12,50");
  expect(frame?.dataset.focus).toBe("true");
  expect(frame && getComputedStyle(frame).boxShadow).toContain("3px");

  await userEvent.keyboard("{Tab}");
  expect(frame?.dataset.focus).toBeUndefined();
  expect(events).toEqual(["focus", "blur"]);
});

test("what is typed after a click beside a figure takes its place, and in it stands there", async () => {
  show(() => <TolvoNumberInput aria-label="Montant" align="right" value="110" />);
  const amount = page.getByRole("textbox", { name: "Montant" });
  // The figure stands at the right, so 4 px from the left edge is empty room and the caret would
  // land before the 1. The whole 110 is selected instead, and the 0 replaces it.
  await userEvent.click(amount, { position: { x: 4, y: 8 } });
  await userEvent.keyboard("0{End}");
  await expect.element(amount).toHaveValue("0");
  // The field has kept its focus and the selecting listener was used up by the first click. This
  // click just puts the caret before the 0, hence "50".
  await userEvent.click(amount, { position: { x: 4, y: 8 } });
  await userEvent.keyboard("5");
  await expect.element(amount).toHaveValue("50");
});

test("who came by Tab and has typed goes on where he clicks", async () => {
  show(() => <TolvoNumberInput aria-label="Montant" align="right" />);
  const amount = page.getByRole("textbox", { name: "Montant" });
  await userEvent.keyboard("{Tab}250");
  // Entering by Tab armed the same listener, but the first typed figure removed it. The click sets
  // the caret before 250, and the 1 gives 1250.
  await userEvent.click(amount, { position: { x: 4, y: 8 } });
  await userEvent.keyboard("1");
  await expect.element(amount).toHaveValue("1250");
});

test("a press on a unit enters its field", async () => {
  show(() => <TolvoNumberInput aria-label="Capital" unit="€" value="110" />);
  // The field isn't focused yet, so the press selects all of 110 and 500 takes its place.
  await userEvent.click(page.getByText("€"));
  await userEvent.keyboard("500{Home}");
  // Now the field has the focus: the press must neither take it away nor select anything. The
  // caret stays where Home put it, and the 1 gives 1500.
  await userEvent.click(page.getByText("€"));
  await userEvent.keyboard("1");
  await expect.element(page.getByRole("textbox", { name: "Capital" })).toHaveValue("1500");
});

test("an invalid amount is told as such, with and without a unit", async () => {
  const [state, setState] = createSignal<"true" | "false">("false");
  show(() => [
    <TolvoTextInput aria-label="Débit" data-invalid={state()} />,
    <TolvoTextInput aria-label="Crédit" unit="€" data-invalid={state()} />,
  ]);
  for (const name of ["Débit", "Crédit"]) {
    // Both fields share one signal, which the round before left at "true"; each round has to start
    // from valid.
    setState("false");
    await expect.element(page.getByRole("textbox", { name })).toBeValid();
    setState("true");
    await expect.element(page.getByRole("textbox", { name })).toBeInvalid();
  }
});

test.each([
  [{ width: "80px" }, "width: 80px;"],
  [{ width: "80px", style: "color: red" }, "color: red; width: 80px;"],
  [{ width: "80px", style: { color: "red", width: "9px" } }, "color: red; width: 80px;"],
  [{}, null],
])("an inline input given %j has the style %s", (props, style) => {
  const host = show(() => <InlineInput {...props} />);
  // The browser writes the style back in its own form, so a string and an object compare alike.
  // With neither width nor style the attribute is absent, which reads as null.
  expect(host.querySelector("input")?.getAttribute("style")).toBe(style);
});

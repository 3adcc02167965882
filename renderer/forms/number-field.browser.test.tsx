import { createSignal } from "solid-js";
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../kit/testing";
import { NumberField } from "./number-field";

test.each([
  ["25 000", "25000"],
  ["25 OOO", "10000"],
  ["25k", "10000"],
  ["25 000 euros", "25000"],
  ["", "0"],
])("%j typed over 10 000 leaves %s", async (typed, left) => {
  const [capital, setCapital] = createSignal(10_000);
  show(() => <NumberField aria-label="Capital" value={capital()} onNumber={setCapital} />);
  const field = page.getByRole("textbox", { name: "Capital" });
  await field.clear();
  await userEvent.type(field, typed || "5{Backspace}");
  await userEvent.tab();
  await expect.element(field).toHaveValue(left);
  expect(capital()).toBe(Number(left));
});

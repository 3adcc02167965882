/*
 * Runs the date field in a real browser, with its calendar, against a caller that stores what it
 * is told. The tests cover the typed text while it is still incomplete, when a value is told and
 * when it is committed, and how the focus opens and shuts the calendar. Most of them go through
 * `showKept`, type or click, and then compare the caller's value with what the field shows.
 */
import { createSignal } from "solid-js";
import { expect, onTestFinished, test, vi } from "vitest";
import { page, userEvent } from "vitest/browser";
import { leaveWindow, show } from "../../kit/testing";
import { TolvoDateInput, type TolvoDateInputProps } from "./date-input";

const field = page.getByRole("textbox");
/**
 * Counts a calendar only inside an expanded element. As a function it can be polled, and looks at
 * the page anew each time.
 */
const calendar = () => document.querySelector("[data-expanded] .tolvo-canon-datefield-calendar");
/**
 * Finds any button by its label: the days by their full French date, and also "Mois suivant" or
 * "Effacer".
 */
const day = (name: string) => page.getByRole("button", { name });

/** A caller that keeps every value it is told. */
function showKept(start: string, props: Partial<TolvoDateInputProps> = {}) {
  // What the field tells comes back as its `value`, so each keystroke also tests that the
  // returning value leaves the typed text alone.
  const [value, setValue] = createSignal(start);
  const onCommit = vi.fn();
  show(() => (
    <>
      <TolvoDateInput {...props} value={value()} onValueChange={setValue} onCommit={onCommit} />
      <button type="button">Ailleurs</button>
    </>
  ));
  // With `setValue` a test can play a caller that answers late or changes the value by itself.
  return { value, setValue, onCommit };
}

test("a day corrected digit by digit stays as typed until the field is left", async () => {
  const { value, onCommit } = showKept("2026-11-24");
  const input = field.element() as HTMLInputElement;
  input.focus();
  // The caret stands after "24", so Backspace leaves "2/11/2026", itself a full day. Were it
  // completed to "02/11/2026" at once, the next digit would land in the wrong place.
  input.setSelectionRange(2, 2);
  await userEvent.keyboard("{Backspace}");
  expect(value()).toBe("2026-11-02");
  await userEvent.keyboard("5");
  expect(value()).toBe("2026-11-25");
  // It would take the click that is meant for the field below.
  await expect.poll(calendar).toBeNull();
  expect(onCommit).not.toHaveBeenCalled();

  await userEvent.click(page.getByText("Ailleurs"));
  await expect.element(field).toHaveValue("25/11/2026");
  expect(onCommit).toHaveBeenCalledWith("2026-11-25");
});

// "1/1/20" isn't told to the caller yet, so an emptying from outside must not wipe it. Once
// "1/1/2027" has been told, the same emptying is followed.
test("a day that is half typed outlives a value that comes late", async () => {
  const { value, setValue } = showKept("2026-11-10");
  await userEvent.fill(field, "1/1/20");
  setValue("");
  await userEvent.keyboard("27");
  expect(value()).toBe("2027-01-01");
  setValue("");
  await expect.element(field).toHaveValue("");
});

test("what is no day, or lies outside the limits, stays as typed and marked until it is put right", async () => {
  const onUnread = vi.fn();
  const { value, onCommit } = showKept("2026-11-10", { max: "2026-11-20", onUnread });
  // The first is refused because April has 30 days, the second because it lies one day past the
  // maximum.
  for (const typed of ["31/04/2026", "21/11/2026"]) {
    await userEvent.fill(field, typed);
    // The mark waits until the field is left.
    await expect.element(field).not.toBeInvalid();
    await userEvent.click(page.getByText("Ailleurs"));
    await expect.element(field).toHaveValue(typed);
    await expect.element(field).toBeInvalid();
    expect(onUnread).toHaveBeenLastCalledWith(typed);
  }
  expect(value()).toBe("2026-11-10");
  expect(onCommit).not.toHaveBeenCalled();
  await userEvent.fill(field, "12/11/26");
  await userEvent.click(page.getByText("Ailleurs"));
  await expect.element(field).toHaveValue("12/11/2026");
  await expect.element(field).not.toBeInvalid();
});

test("a short year is read once it is left: until then it may grow", async () => {
  const { value } = showKept("");
  (field.element() as HTMLElement).focus();
  await userEvent.keyboard("28/12/20");
  // Losing the window isn't leaving the field: a commit here would read "28/12/20" as a day of
  // 2020.
  leaveWindow();
  expect(value()).toBe("");
  await userEvent.keyboard("26");
  expect(value()).toBe("2026-12-28");
});

test("a day is picked with the pointer without leaving the field", async () => {
  const onBlur = vi.fn();
  const { value } = showKept("2026-12-24", { max: "2027-01-05", onBlur });
  await userEvent.click(field);
  await userEvent.click(day("Mois suivant"));
  await expect.element(day("mercredi 6 janvier 2027")).toBeDisabled();
  await userEvent.click(day("lundi 4 janvier 2027"));
  expect(value()).toBe("2027-01-04");
  // The calendar prevents the default of mousedown, so the pointer never takes the focus and no
  // blur follows.
  await expect.element(field).toHaveFocus();
  await expect.poll(calendar).toBeNull();
  expect(onBlur).not.toHaveBeenCalled();

  await userEvent.click(field);
  // Empty text passes the limits, so clearing works with a maximum set.
  await userEvent.click(day("Effacer"));
  expect(value()).toBe("");
  await expect.element(field).toHaveValue("");
});

test("a field that was drawn yesterday knows today", async () => {
  // Only `Date` is faked; real timers go on for the polling and the browser.
  vi.useFakeTimers({ now: new Date("2026-12-31T12:00:00"), toFake: ["Date"] });
  onTestFinished(() => void vi.useRealTimers());
  const { value } = showKept("");
  // The day changes after drawing. A today that was read once would give 2026-12-31.
  vi.setSystemTime(new Date("2027-01-01T12:00:00"));
  await userEvent.click(field);
  await userEvent.click(day("Aujourd'hui"));
  expect(value()).toBe("2027-01-01");
});

test("the calendar works by keyboard and gives the focus back", async () => {
  const { value } = showKept("2026-11-30");
  // As after a question that lay over the form.
  (field.element() as HTMLElement).focus();
  expect(calendar()).toBeNull();
  // A focus without a control it came from doesn't open the calendar. Going to the next button and
  // back does.
  await userEvent.keyboard("{Tab}{Shift>}{Tab}{/Shift}");
  await expect.poll(calendar).not.toBeNull();
  await expect.element(field).toHaveFocus();
  await userEvent.keyboard("{ArrowDown}");
  await expect.element(day("lundi 30 novembre 2026")).toHaveFocus();
  // 30 November goes to 1 December, which turns the month, and then a week on to the 8th.
  await userEvent.keyboard("{ArrowRight}{ArrowDown}");
  await expect.element(day("mardi 8 décembre 2026")).toHaveFocus();
  await userEvent.keyboard("{Enter}");
  expect(value()).toBe("2026-12-08");
  await expect.element(field).toHaveFocus();
  await expect.poll(calendar).toBeNull();

  await userEvent.keyboard("{ArrowDown}");
  await expect.element(day("mardi 8 décembre 2026")).toHaveFocus();
  await userEvent.keyboard("{Escape}");
  await expect.element(field).toHaveFocus();
  await expect.poll(calendar).toBeNull();
});

test("Enter shuts the calendar, also where a form saves by it and comes back to the field", async () => {
  showKept("2026-11-30");
  const input = field.element() as HTMLElement;
  const save = (event: Event) => {
    // Solid handles keydown at the document, so this listener runs first. The field then sees the
    // key as taken and doesn't commit again, but must still shut.
    event.preventDefault();
    input.blur();
    input.focus();
  };
  input.parentElement?.addEventListener("keydown", save);
  await userEvent.click(field);
  await expect.poll(calendar).not.toBeNull();
  // A short year isn't read while typing, so the calendar is still open when Enter comes.
  await userEvent.fill(field, "1/12/26");
  await userEvent.keyboard("{Enter}");
  await expect.poll(calendar).toBeNull();
});

test("a day that was refused leaves the reason in sight, and a click still opens the calendar", async () => {
  showKept("2026-11-30");
  await userEvent.fill(field, "32/13/2026");
  // Enter refuses the text and marks it. Coming back by Tab would open an unmarked field.
  await userEvent.keyboard("{Enter}{Tab}{Shift>}{Tab}{/Shift}");
  await expect.element(field).toHaveFocus();
  expect(calendar()).toBeNull();
  await userEvent.click(field);
  await expect.poll(calendar).not.toBeNull();
});

test.each([{ disabled: true }, { readOnly: true }])("with %j no calendar opens", (props) => {
  showKept("2026-11-24", props);
  (field.element() as HTMLElement).focus();
  // Clicks the frame, because a disabled input takes no click itself. `changeOpen` turns it away.
  document.querySelector<HTMLElement>(".tolvo-canon-datefield")?.click();
  expect(calendar()).toBeNull();
});

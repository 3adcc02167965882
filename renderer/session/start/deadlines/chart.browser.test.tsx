/*
 * Draws the chart in a real browser and checks what depends on layout and focus: the days in
 * sight, the path of the arrow keys, the mark on distant bars and the fit of the names. Today is
 * fixed in each test, so the results do not change with the calendar. Tests that rely on sizes
 * wait some frames first, because the chart learns its width from an observer and reads its scroll
 * position a frame later.
 */
import { expect, test } from "vitest";
import { page, userEvent } from "vitest/browser";
import { show } from "../../../kit/testing";
import type { GanttBar } from "./bars";
import { FiscalGantt } from "./chart";

/**
 * Done and without an action, so the chart draws it as an image and not as a button, unless a test
 * overrides this.
 */
const bar = (year: number): GanttBar => ({
  group: "TVA",
  label: `${year}`,
  periodStart: `${year}-01-01`,
  periodEnd: `${year}-01-31`,
  prepDate: `${year}-02-01`,
  dueDate: `${year}-02-20`,
  tone: "done",
});
const rows = [{ group: "TVA", bars: [2025, 2026, 2027].map(bar) }];

const frames = async (count: number) => {
  for (let frame = 0; frame < count; frame++) await new Promise(requestAnimationFrame);
};

test("the same days stay in sight when the column changes, or leaves the page for a while", async () => {
  const host = show(() => (
    <FiscalGantt rows={rows} today="2026-12-23" sending={undefined} onBarClick={() => {}} />
  ));
  host.style.width = "600px";
  await frames(3);
  const area = host.querySelector(".tolvo-canon-gantt-scroll");
  const today = host.querySelector(".tolvo-canon-gantt-today");
  if (!area || !today) throw new Error("The chart is not drawn.");
  // Where today's line stands as a share of the visible width, 0 being the left edge and 1 the
  // right. A share can be compared between columns of different widths, pixels cannot.
  const shown = () => {
    const { left, width } = area.getBoundingClientRect();
    return (today.getBoundingClientRect().left - left) / width;
  };
  const place = shown();
  expect(place).toBeGreaterThan(0);
  expect(place).toBeLessThan(0.5);

  // As a panel's edge moves: every frame has a width of its own.
  for (let width = 590; width > 300; width -= 30) {
    host.style.width = `${width}px`;
    await frames(1);
  }
  await frames(2);
  // One decimal allows a difference of less than 0.05, which is 16 pixels in the last column of
  // 320.
  expect(shown()).toBeCloseTo(place, 1);

  const chart = host.firstElementChild;
  // With 0 frames the chart is back before anything was drawn without it, so a size observer may
  // see no change at all; with 1 or 3 it has really been away.
  for (const rest of [0, 1, 3]) {
    chart?.remove();
    await frames(rest);
    if (chart) host.append(chart);
    await frames(3);
    expect(shown()).toBeCloseTo(place, 1);
  }
});

test("the bars that can be pressed are one stop, and arrow keys lead through them", async () => {
  const late = (group: string, year: number): GanttBar => {
    const action = { prompt: `${group} ${year}`, periodId: "p", formCode: "CA3" };
    return { ...bar(year), group, tone: "critical", action };
  };
  // The done bar of 2026 and the whole DAS2 lane cannot be pressed, so the arrows have to pass
  // over them.
  const lanes = [
    { group: "TVA", bars: [late("TVA", 2025), bar(2026), late("TVA", 2027)] },
    { group: "DAS2", bars: [bar(2026)] },
    { group: "Liasse", bars: [late("Liasse", 2025), late("Liasse", 2026), late("Liasse", 2027)] },
  ];
  show(() => (
    <>
      <button type="button">Avant</button>
      <FiscalGantt rows={lanes} today="2026-12-23" sending={undefined} onBarClick={() => {}} />
      <button type="button">Après</button>
    </>
  ));
  await frames(3);
  // The accessible name goes on with state and due date after a comma; the part before it is
  // enough to tell the bars apart. The plain buttons have no such label and give their text.
  const focused = () =>
    (document.activeElement?.ariaLabel ?? document.activeElement?.textContent)?.split(",")[0];
  const press = async (...keys: string[]) => {
    for (const key of keys) await userEvent.keyboard(`{${key}}`);
    return focused();
  };
  await userEvent.click(page.getByRole("button", { name: "Avant" }));
  expect(await press("Tab", "Home")).toBe("TVA 2025");
  expect(await press("ArrowRight", "ArrowDown")).toBe("Liasse 2027");
  expect(await press("ArrowLeft")).toBe("Liasse 2026");
  expect(await press("Tab")).toBe("Après");
  // Inside the outer braces this holds Shift while Tab is pressed. Focus returns to the bar it
  // left, not to the first one.
  expect(await press("Shift>}{Tab}{/Shift")).toBe("Liasse 2026");
});

test("what is due within a month stands out from what is only begun", () => {
  const begun = (dueDate: string): GanttBar => {
    const action = { prompt: dueDate, periodId: "p", formCode: "CA3" };
    return {
      ...bar(2026),
      label: dueDate,
      prepDate: "2027-01-01",
      dueDate,
      tone: "warning",
      action,
    };
  };
  // One month after today is 2027-02-03. That day itself still counts as near, and the later one
  // is far.
  const lanes = ["2027-02-03", "2027-05-04"].map((day) => ({ group: "TVA", bars: [begun(day)] }));
  const host = show(() => (
    <FiscalGantt rows={lanes} today="2027-01-03" sending={undefined} onBarClick={() => {}} />
  ));
  const far = host.querySelectorAll("button.tolvo-canon-gantt-bar[data-far]");
  expect([...far].map(({ ariaLabel }) => ariaLabel)).toEqual([
    "TVA 2027-05-04, à faire, échéance 04/05/2027",
  ]);
});

test("no bar's name is cut", async () => {
  // Each month is prepared and due in the following one: "janvier 2026" runs from 2026-02-01 to
  // 2026-02-21, so about three weeks of axis have to hold the name.
  const months = ["janvier", "février", "mars"].map((name, index): GanttBar => {
    const month = index + 2;
    const [prepDate, dueDate] = [`2026-0${month}-01`, `2026-0${month}-21`];
    return { ...bar(2026), label: `${name} 2026`, prepDate, dueDate };
  });
  const host = show(() => (
    <FiscalGantt
      rows={[{ group: "TVA", bars: months }]}
      today="2026-02-03"
      sending={undefined}
      onBarClick={() => {}}
    />
  ));
  // Room for "TVA janv. 2026" in a font a little smaller than theirs.
  host.style.width = "522px";
  await frames(4);
  const labels = [...host.querySelectorAll(".tolvo-canon-gantt-bar-label")];
  expect(labels.map(({ textContent }) => textContent)).toContain("TVA janv.");
  // Text that overflows its box makes scrollWidth larger than clientWidth.
  const cut = () => labels.filter(({ scrollWidth, clientWidth }) => scrollWidth > clientWidth);
  expect(cut()).toEqual([]);

  // As wide as beside an open panel.
  host.style.width = "350px";
  await frames(4);
  expect(labels.map(({ textContent }) => textContent)).toContain("TVA janv.");
  expect(cut()).toEqual([]);
});

/*
 * Runs the path from the announced deadlines to the offered suggestions: the event reaches the
 * mounted component, which registers them with the provider, and the test reads the merged list.
 */
import { afterEach, expect, test, vi } from "vitest";
import type { FiscalDeadline } from "../../foundation/fiscal-deadline";
import { announce } from "../../foundation/window-events";
import { show } from "../../kit/testing";
import { SuggestionsProvider, TolvoFiscalSuggestions, useSuggestions } from "./context";

afterEach(() => vi.useRealTimers());

/**
 * By default the preparation has begun by the test's date and the period is a whole quarter;
 * `fields` overrides either.
 */
const deadline = (id: string, due_date: string, fields: Partial<FiscalDeadline> = {}) => ({
  id,
  form_code: "CA3",
  label: "CA3",
  due_date,
  prep_date: "2026-04-01",
  prep_offset_days: 0,
  period_id: "p",
  period_label: "TVA T1 2026",
  period_start: "2026-01-01",
  period_end: "2026-03-31",
  status: "PENDING",
  ...fields,
});

test("the most urgent declarations are offered, none before its time", () => {
  // Just `Date` is faked; real timers go on running.
  vi.useFakeTimers({ now: Date.parse("2026-04-10T12:00:00Z"), toFake: ["Date"] });
  // Filled in by `Screen`, because the context can be read only below its provider.
  let offered: ReturnType<typeof useSuggestions>["all"] = () => [];
  const Screen = () => {
    offered = useSuggestions().all;
    return <TolvoFiscalSuggestions />;
  };
  show(() => (
    <SuggestionsProvider>
      <Screen />
    </SuggestionsProvider>
  ));
  // "early" can be prepared from the 11th, a day too late. Of the other four, "late" is overdue
  // and comes first; the rest keep their order, and "later" falls to the limit of three.
  announce("tolvo-fiscal-deadlines", [
    deadline("early", "2026-05-24", { prep_date: "2026-04-11" }),
    deadline("today", "2026-04-10"),
    deadline("next", "2026-04-22"),
    deadline("late", "2026-04-09", { period_start: "2026-03-01" }),
    deadline("later", "2026-05-24"),
  ]);
  expect(offered().map(({ id, label }) => [id, label])).toEqual([
    ["fiscal-late", "TVA (CA3) — en retard de 1j"],
    ["fiscal-today", "TVA (CA3) — échéance dans 0j"],
    ["fiscal-next", "TVA (CA3) — échéance dans 12j"],
  ]);
  expect(
    offered()
      .map(({ prompt }) => prompt)
      .slice(0, 2),
  ).toEqual([
    "Préparez la déclaration de TVA (CA3) pour la période mars 2026",
    "Préparez la déclaration de TVA (CA3) pour la période janvier–mars 2026",
  ]);
  // An empty announcement replaces the former list, so nothing stays on offer.
  announce("tolvo-fiscal-deadlines", []);
  expect(offered()).toEqual([]);
});

import { createDeferred, createEffect, createMemo, createSignal, on } from "solid-js";
import { todayIso } from "../../../platform/accounting/records/days";
import {
  periodNamed,
  placeholderValues,
  type SourceContext,
  scopingOf,
} from "../../../platform/accounting/records/source-request";
import { fill, placeholdersIn } from "../../../platform/accounting/records/source-sql";
import { readView } from "../../../platform/accounting/records/view-faults";
import { markersIn } from "../../../platform/accounting/records/view-file";
import { useDatabase } from "../../data/context";
import { createShownFile } from "../../state/files/shown-file";
import { PERIODS_SQL } from "../sources/periods-sql";
import { createDrawing, type ViewWishes } from "./drawing";
import { fittingPeriods, reportPeriod, unmetRequirement } from "./requirements";

/** What is typed and not yet kept, and the stored text that its author knows. */
export interface TypedText {
  readonly text: string;
  readonly known?: string | undefined;
}

export interface ViewPlace extends ViewWishes {
  /** Of the view's file, below the company's folder. */
  readonly path: string;
  /** The period that it shows, or "all", whatever one works on. */
  readonly period?: string | undefined;
}

/** What the head, the text and the code of one view share. */
export function createViewDesk(place: ViewPlace) {
  const database = useDatabase();
  const { state, content } = createShownFile(() => place.path);
  const stored = createMemo(() => content()?.content);
  const [typed, setTyped] = createSignal<TypedText>();
  const [isCode, setCode] = createSignal(false);
  createEffect(
    on(stored, (now, before) => {
      const text = typed()?.text;
      if (text === now || text === before) setTyped(undefined);
    }),
  );
  const text = () => typed()?.text ?? stored() ?? "";
  const isChanged = () => stored() !== undefined && text() !== stored();
  // Long reports are read while nobody types.
  const settled = createDeferred(text, { timeoutMs: 300 });
  const document = createMemo(() => (text() ? readView(isCode() ? settled() : text()) : undefined));
  const header = () => document()?.frontmatter;
  const markers = createMemo(() => markersIn(text()));

  const isTemplate = () => header()?.type === "template";
  // Tables get their filters, but what stands above them has to tell of the same period.
  const asked = () => place.period ?? periodNamed(place.initialFilters ?? {});
  const periods = database.rows(() => (isTemplate() || asked() ? PERIODS_SQL : undefined));
  const context = createMemo((): SourceContext => {
    if (asked() === "all") return { kind: "global" };
    const named = periods.value()?.find(({ periodId }) => periodId === asked());
    return named ? { ...named, kind: "period" } : database.currentWorkContext();
  });
  /** What a template tells of. */
  const period = createMemo(() => {
    const { requires } = header() ?? {};
    return requires && isTemplate()
      ? reportPeriod(context(), requires, periods.value() ?? [])
      : undefined;
  });
  const work = createMemo((): SourceContext => {
    const chosen = period();
    return chosen ? { ...chosen, kind: "period" } : context();
  });
  const values = createMemo(() => placeholderValues(scopingOf({}, work(), []).scope));
  /** The periods that a template can be filled for. */
  const fitting = createMemo(() => {
    const { requires } = header() ?? {};
    const known = periods.value();
    return requires && known && fittingPeriods(requires, known, todayIso());
  });
  const refusal = createMemo(() => {
    const { requires } = header() ?? {};
    if (!requires || !isTemplate()) return undefined;
    return unmetRequirement(requires, period(), placeholdersIn(text()).length > 0, fitting());
  });
  const isUnfinished = () => header()?.type === "report" && markers().length > 0;

  // By itself: periods that are read again as they were would else draw the whole report anew.
  const isShown = createMemo(
    () => !isCode() && !refusal() && !isUnfinished() && !periods.isWaiting(),
  );
  const drawing = createMemo(() => {
    const shown = document();
    if (!shown || !isShown()) return undefined;
    const { initialFilters, openTab, viewKey, agentSnapshot } = place;
    return createDrawing(shown, { initialFilters, openTab, viewKey, agentSnapshot, values });
  });

  return {
    place,
    /** Nothing before the file has come. */
    text: () => (stored() === undefined ? undefined : text()),
    setText: (next: string) =>
      void setTyped((now) => ({ text: next, known: now ? now.known : stored() })),
    isChanged,
    /** Whether somebody else has written the file since one began to type. */
    isOutdated: () => isChanged() && typed()?.known !== stored(),
    /** The text that was just saved; what was typed meanwhile stays. */
    keep: (saved: string) =>
      void setTyped((now) => (now && now.text !== saved ? { ...now, known: saved } : undefined)),
    typed,
    dropTyped: () => void setTyped(undefined),
    /** What an earlier tab of the file left, unless one has begun anew. */
    takeUp: (left: TypedText | undefined) => void setTyped((now) => now ?? left),
    failure: () => state()?.error,
    isCode,
    setCode: (next: boolean) => void setCode(next),
    document,
    header,
    /** Texts that the agent has to write. */
    markers,
    isUnfinished,
    period,
    /** Whether it follows what one works on. */
    followsWork: () => asked() === undefined,
    work,
    refusal,
    /** The periods that end the refusal. */
    fittingPeriods: () => fitting() ?? [],
    drawing,
    /** A text of the header; empty while it waits for a period. */
    told(written = "") {
      const filled = fill(written, values());
      return placeholdersIn(filled).length > 0 ? "" : filled;
    },
  };
}

export type ViewDesk = ReturnType<typeof createViewDesk>;

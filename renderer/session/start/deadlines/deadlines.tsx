/*
 * Reads the company's deadlines and its regimes, turns them into lanes and shows the chart as soon
 * as there is at least one. The lanes are a memo over both readings and today's date, and pressing
 * a bar hands its action up to the caller.
 */
import { createMemo, Show } from "solid-js";
import { useDatabase } from "../../../data/context";
import { usePlatform } from "../../../foundation/platform/context";
import { buildGanttBars, buildGanttRows, type GanttBar } from "./bars";
import { FiscalGantt } from "./chart";
import { FISCAL_YEAR_SQL } from "./fiscal-year-sql";

interface DeadlinesProps {
  readonly today: string;
  readonly sending: string | undefined;
  readonly onAction: (action: NonNullable<GanttBar["action"]>) => void;
}

/** What the company has to file, last year, this year and next. */
export function FiscalDeadlines(props: DeadlinesProps) {
  const platform = usePlatform();
  const database = useDatabase();
  const deadlines = database.reading("deadlines", () => platform.syncFiscalDeadlines());
  const fiscalYear = database.rows(FISCAL_YEAR_SQL);

  const rows = createMemo(() => {
    // Without a row of regimes nothing is drawn, even when deadlines are known. Missing deadlines
    // do not hold the chart back: the planned bars can stand alone.
    const [regimes] = fiscalYear.value() ?? [];
    if (!regimes) return [];
    return buildGanttRows(buildGanttBars(deadlines.value() ?? [], props.today, regimes));
  });

  return (
    <Show when={rows().length > 0}>
      <section>
        <h2>Échéances fiscales</h2>
        <FiscalGantt
          rows={rows()}
          today={props.today}
          sending={props.sending}
          onBarClick={({ action }) => action && props.onAction(action)}
        />
      </section>
    </Show>
  );
}

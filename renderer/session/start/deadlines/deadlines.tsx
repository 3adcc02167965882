import { createMemo, createSignal, onCleanup, Show } from "solid-js";
import { useDatabase } from "../../../data/context";
import type { FiscalDeadline } from "../../../foundation/fiscal-deadline";
import { usePlatform } from "../../../foundation/platform/context";
import { listen } from "../../../foundation/window-events";
import { createBooksReading } from "../books-reading";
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
  const { query } = useDatabase();
  const [deadlines, setDeadlines] = createSignal<readonly FiscalDeadline[]>([]);
  onCleanup(listen("tolvo-fiscal-deadlines", (rows) => setDeadlines(rows ?? [])));
  // Whoever asks, all screens hear the answer.
  createBooksReading(() => platform.syncFiscalDeadlines());
  const fiscalYear = createBooksReading(async () => (await query(FISCAL_YEAR_SQL))[0]);

  const rows = createMemo(() => {
    const regimes = fiscalYear.value();
    return regimes ? buildGanttRows(buildGanttBars(deadlines(), props.today, regimes)) : [];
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

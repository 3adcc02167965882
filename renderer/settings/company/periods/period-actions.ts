/*
 * Runs the four changes that can be made to a period, each through the period_action tool and each
 * with its own French wording. They all pass through act, which shares one running signal: it
 * turns a second change away while one is under way, shows a toast for an answer, waits for the
 * periods to be read again and only then frees the signal. Callers learn from the returned answer
 * whether the change went through.
 */
import { createSignal } from "solid-js";
import type { McpToolResult } from "../../../data/calls/answers";
import type { OpenBooks } from "../../../data/open-books";
import { tellChange } from "../../../forms/tell-change";
import { counted } from "../../../foundation/plural";
import { showToast } from "../../../kit/toast/toast";
import type { CompanyReading } from "../../company-reads";
import { initializePeriodMonthLabel, type NewPeriodType, typeLabel } from "./new-period";

export type PeriodAction = "CLOSE" | "REOPEN" | "SET_MANAGED_EXTERNALLY" | "INITIALIZE_PERIOD";

interface Words<Told> {
  /** Title above the reason of a refusal. */
  readonly refused: string;
  /**
   * Built from the answer, since some texts depend on what the tool reports back.
   */
  readonly done: (answer: Told) => { title: string; description: string };
}

/** What can be done to the periods of a company: one thing at a time. */
export function createPeriodActions(reading: CompanyReading) {
  // Undefined while nothing is being done. The signal is shared by all periods of this reading, so
  // a change to one holds up changes to the others.
  const [running, setRunning] = createSignal<PeriodAction>();

  /** Gives the answer of what was done, once the periods were read again. */
  async function act<Told extends object>(
    action: PeriodAction,
    change: (company: OpenBooks) => Promise<McpToolResult<Told>>,
    words: Words<Told>,
  ) {
    // Gives undefined just as an unanswered change does, so a caller can't tell the two apart by
    // the result.
    if (running()) return undefined;
    setRunning(action);
    const answer = await tellChange(reading.books(), change, words.refused);
    // Without an answer there is nothing new to read and no success to tell; the title for a
    // refusal was already handed to tellChange.
    if (answer) {
      showToast(words.done(answer));
      await reading.arrived();
    }
    // Calling the setter without an argument sets undefined. It comes after the wait for the
    // reading, so buttons bound to running stay disabled until then.
    setRunning();
    return answer;
  }

  return {
    running,
    close: (period_id: string) =>
      act(
        "CLOSE",
        ({ mcpCall }) => mcpCall("period_action", { action: "CLOSE", params: { period_id } }),
        {
          refused: "Clôture impossible",
          // The points to check are shown one per line. A missing or empty list joins to "", which
          // falls through to the plain sentence.
          done: ({ to_check = [] }) => ({
            title: "Période clôturée",
            description: to_check.join("\n") || "La période a été verrouillée.",
          }),
        },
      ),
    reopen: (period_id: string, reason: string) =>
      act(
        "REOPEN",
        ({ mcpCall }) =>
          mcpCall("period_action", { action: "REOPEN", params: { period_id, reason } }),
        {
          refused: "Réouverture impossible",
          done: () => ({
            title: "Période réouverte",
            description: "Les déclarations liées sont à réviser.",
          }),
        },
      ),
    setManagedExternally: (period_id: string, value: boolean) =>
      act(
        "SET_MANAGED_EXTERNALLY",
        ({ mcpCall }) =>
          mcpCall("period_action", {
            action: "SET_MANAGED_EXTERNALLY",
            params: { period_id, value, with_earlier: true },
          }),
        {
          refused: "Mise à jour impossible",
          // The call asks for earlier periods to be included, and earlier counts those that were.
          // With 2 the toast reads "Avec 2 périodes d’avant."; with 0 or no count it falls back to
          // the sentence for the single period.
          done: ({ earlier }) => {
            const others = earlier ? `Avec ${counted(earlier, "période")} d’avant.` : undefined;
            return value
              ? {
                  title: "Période gérée ailleurs",
                  description: others ?? "Aucun blocage ni action ne sera émis pour cette période.",
                }
              : {
                  title: "Période reprise par Tolvo",
                  description: others ?? "Tolvo va de nouveau surveiller cette période.",
                };
          },
        },
      ),
    initialize: (type: NewPeriodType, period_month: string) =>
      act(
        "INITIALIZE_PERIOD",
        ({ mcpCall }) =>
          mcpCall("period_action", { action: "INITIALIZE_PERIOD", params: { type, period_month } }),
        {
          refused: "Initialisation impossible",
          // A noop answer still counts as success: only the title changes, since the period is
          // there to be used either way.
          done: ({ noop }) => ({
            title: noop ? "Période déjà initialisée" : "Période initialisée",
            description: `${typeLabel(type)} ${initializePeriodMonthLabel(period_month)} est disponible dans les paramètres.`,
          }),
        },
      ),
  };
}

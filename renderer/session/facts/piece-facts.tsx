/*
 * Loads a document's details by its id and shows them as a sheet of facts, with its blocking
 * reasons beneath and its source file below that. The details come from the database context
 * through one accessor, so a new id or a newly loaded answer redraws the parts that read it. What
 * can't be shown ends in one of three other states: waiting, not found or failed. The file itself
 * is left to PieceSource, which is drawn only when the details hold a storage URL.
 */
import { For, Match, Show, Switch } from "solid-js";
import { blockingTitles } from "../../../platform/accounting/records/blockings";
import { natureLabel } from "../../../platform/accounting/records/labels";
import type { FileContents } from "../../../platform/agent-server/client";
import { useDatabase } from "../../data/context";
import { plainReason } from "../../data/plain-reason";
import { PlaceState } from "../../kit/place-state/place-state";
import { formatAmount } from "../../tables/amount";
import { formatDisplay } from "../../tables/date-field/days";
import { FactSheet } from "./fact-sheet";
import { PieceSource } from "./piece-source";

/**
 * Of these, the code below reads docId alone; the file contents, the load state and the deletion
 * callback go on to PieceSource through the spread of the props.
 */
interface PieceScreenProps {
  readonly docId: string;
  /** The piece's file, where it is a PDF. */
  readonly pdfDataUrl: string;
  /** The same for a table. */
  readonly csvSource: string;
  /** Its file, whatever that is, once it was read. */
  readonly sourceContent: FileContents | undefined;
  readonly sourceLoadState: "ready" | "pending" | "error";
  readonly onDeleted: () => void;
}

/** What the books know of a piece, over the piece itself. */
export function PieceFacts(props: PieceScreenProps) {
  const database = useDatabase();
  // Kept as a function so that each reader follows both the id and the stored answer; a plain
  // constant would freeze the first one.
  const detail = () => database.documentDetail(props.docId);
  // Passes a missing date on unformatted, and FactSheet then leaves that line out.
  const date = (value: string | null | undefined) => value && formatDisplay(value);
  // The first match wins, so a document that is there stays on screen even if an error is set
  // beside it, and a 404 gets its own message before the general error is tried. The amount is
  // tested against null and not for truth, so an amount of 0 is still shown.
  return (
    <Switch fallback={<PlaceState state="waiting" message="Chargement..." />}>
      <Match when={detail()?.document}>
        {(piece) => (
          <div data-component="piece-facts">
            <FactSheet
              title={
                detail()?.source_file?.filename ?? piece().label ?? natureLabel(piece().nature)
              }
              note={natureLabel(piece().nature)}
              facts={[
                ["Tiers", detail()?.third_party?.name],
                ["Date", date(piece().doc_date)],
                ["Échéance", date(piece().due_date)],
                ["Montant", piece().amount === null ? null : `${formatAmount(piece().amount)} €`],
              ]}
            >
              <Show when={piece().blocking_reasons.length > 0}>
                <ul data-slot="fact-list">
                  <For each={piece().blocking_reasons}>
                    {({ code, kind, message, description }) => (
                      <li>
                        <span data-slot="fact-text">
                          {blockingTitles[code]}
                          <small>{message ?? description}</small>
                        </span>
                        <span
                          class="tolvo-canon-badge"
                          data-tone={kind === "hard" ? "critical" : "warning"}
                        >
                          À traiter
                        </span>
                      </li>
                    )}
                  </For>
                </ul>
              </Show>
            </FactSheet>
            <Show when={detail()?.source_file?.storage_url}>
              {(place) => (
                <PieceSource
                  {...props}
                  filename={detail()?.source_file?.filename ?? ""}
                  place={place()}
                />
              )}
            </Show>
          </div>
        )}
      </Match>
      <Match when={detail()?.errorStatus === 404}>
        <PlaceState state="empty" message="Document introuvable." />
      </Match>
      <Match when={detail()?.error}>
        {(error) => (
          <PlaceState state="failed" title="Pièce illisible" message={plainReason(error())} />
        )}
      </Match>
    </Switch>
  );
}

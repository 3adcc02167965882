/*
 * Lets the user choose an exercise and export its entries, alone as text or with the pieces as an
 * archive, and then tells what the export holds. A click fixes the exercise and the books, asks
 * for a path, calls the tool and hands its answer to the functions that word the notice. Both
 * buttons share one task, so one export runs at a time from here. Giving up in the save dialog
 * ends it without a word.
 */
import { createSignal, Show } from "solid-js";
import type { ToolAnswer } from "../../../../platform/accounting/calls";
import { answerOrThrow } from "../../../data/calls/answers";
import { tellFailure } from "../../../forms/failure";
import { createTask } from "../../../forms/task";
import { usePlatform } from "../../../foundation/platform/context";
import { counted } from "../../../foundation/plural";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { Select } from "../../../kit/select/select";
import { SettingsRow } from "../../../kit/settings-row/settings-row";
import { showToast } from "../../../kit/toast/toast";
import { SettingsBadge, SettingsSection } from "../../blocks/blocks";
import type { CompanyBooks } from "../../company-books";
import { createCompanyRead } from "../../company-reads";
import { entriesFileName } from "./books";

const FAILED = "Erreur FEC";

/**
 * Gives the last sentence of the notice, with a space in front because it is glued to what comes
 * before. One missing piece is named, as in " 1 pièce manque dans l’archive, faute de fichier :
 * Loyer.pdf". Two or more are only counted.
 */
function tellMissing(names: readonly string[]): string {
  if (names.length === 0) return "";
  const missing = counted(names.length, "pièce manque", "pièces manquent");
  // A notice has no room for several.
  const name = names.length === 1 ? `\u00a0: ${names[0]}` : ".";
  return ` ${missing} dans l’archive, faute de fichier${name}`;
}

/**
 * Builds one text from up to four parts. With 298 entries, 2 pieces, 3 waiting and nothing missing
 * it reads "298 écritures, 2 pièces. 3 attendent votre validation et n’y figurent pas."
 */
function tellExport(
  {
    entries,
    waiting,
    pieces_included: pieces,
    pieces_missing: missing,
  }: ToolAnswer<"fec_action", "EXPORT">,
  withPieces: boolean,
) {
  // An export without entries is told as a failure, and neither waiting entries nor missing pieces
  // are mentioned.
  if (entries === 0) {
    tellFailure("Aucune écriture approuvée pour cet exercice.", "FEC vide");
    return;
  }
  // Pieces are counted only if they were asked for, so the text export doesn't speak of them
  // whatever the answer holds.
  const included = withPieces && pieces > 0 ? `, ${counted(pieces, "pièce")}` : "";
  const left =
    waiting > 0
      ? ` ${counted(waiting, "attend", "attendent")} votre validation et n’y ${waiting > 1 ? "figurent" : "figure"} pas.`
      : "";
  // Missing pieces turn the notice into an error although the file was exported, and the title
  // says both.
  showToast({
    ...(missing.length > 0
      ? { variant: "error", title: "FEC exporté, archive incomplète" }
      : { variant: "success", title: "FEC exporté" }),
    description: `${counted(entries, "écriture")}${included}.${left}${tellMissing(missing)}`,
  });
}

/** The file of all entries of one exercise that the tax office may ask for. */
export function EntriesExport(props: { siren: string; books: CompanyBooks }) {
  const platform = usePlatform();
  const exercises = createCompanyRead(props.books, "exercises");
  // Stays undefined until the user chooses, and `exercise` then falls back to the first one.
  const [chosen, choose] = createSignal<string>();
  const task = createTask(FAILED);

  const list = () => exercises.value() ?? [];
  // The first exercise also stands in when the chosen id is no longer in the list. With an empty
  // list this is undefined and the whole section stays hidden.
  const exercise = () => list().find(({ id }) => id === chosen()) ?? list()[0];

  const exportEntries = (withPieces: boolean) =>
    task.start(async () => {
      // Exercise and books are read before the save dialog opens. What is chosen while it is open
      // changes neither the period nor the company of this export.
      const of = exercise();
      const books = props.books();
      if (!of || !books) return;
      const output_path = await platform.saveFilePickerDialog({
        title: "Exporter le FEC",
        defaultPath: entriesFileName(props.siren, of.end_date, withPieces),
      });
      // No path means that the dialog was left without a choice, so the tool isn't called.
      if (!output_path) return;
      const answer = await books.mcpCall("fec_action", {
        action: "EXPORT",
        params: {
          start_date: of.start_date,
          end_date: of.end_date,
          with_pieces: withPieces,
          output_path,
        },
        context: {
          reason: "Export FEC demandé depuis les paramètres société.",
          basis: { kind: "ui_click", ref: `settings:fec-export:${of.id}` },
        },
      });
      // `answerOrThrow` comes first: if it throws, no notice of success follows.
      tellExport(answerOrThrow(answer), withPieces);
    });

  // Both buttons read the same task, so whichever is pressed, both are disabled and show
  // "Export..." until it ends.
  const ExportButton = (own: { text: string; withPieces: boolean }) => (
    <TolvoButton
      variant="secondary"
      disabled={task.running()}
      onClick={() => void exportEntries(own.withPieces)}
    >
      {task.running() ? "Export..." : own.text}
    </TolvoButton>
  );

  return (
    <Show when={exercise()}>
      {(current) => (
        <SettingsSection title="Export FEC">
          <SettingsRow title="Exercice" description="Période comptable à exporter">
            <Select
              options={list()}
              current={current()}
              value={({ id }) => id}
              label={({ label }) => label}
              variant="secondary"
              size="small"
              triggerVariant="settings"
              triggerProps={{ "aria-label": "Exercice" }}
              onSelect={(next) => choose(next?.id)}
            />
            <SettingsBadge tone={current().stage === "open" ? "warning" : "success"}>
              {current().stage === "open" ? "Ouvert" : "Clôturé"}
            </SettingsBadge>
          </SettingsRow>
          <SettingsRow title="FEC seul" description="Fichier texte tabulé au format DGFiP">
            <ExportButton text="Exporter .txt" withPieces={false} />
          </SettingsRow>
          <SettingsRow
            title="FEC + pièces"
            description="Archive ZIP avec le FEC et les pièces justificatives"
          >
            <ExportButton text="Exporter .zip" withPieces />
          </SettingsRow>
        </SettingsSection>
      )}
    </Show>
  );
}

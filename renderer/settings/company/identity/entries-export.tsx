import { createSignal, Show } from "solid-js";
import { mcpActionArgs } from "../../../data/calls/arguments";
import { createTask } from "../../../forms/task";
import { usePlatform } from "../../../foundation/platform/context";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { Select } from "../../../kit/select/select";
import { SettingsRow } from "../../../kit/settings-row/settings-row";
import { showToast } from "../../../kit/toast/toast";
import { SettingsBadge, SettingsSection } from "../../blocks/blocks";
import type { SettingsMcp } from "../../tool-caller";
import { createCompanyRead } from "../record/company-read";
import { entriesFileName } from "./books";

const FAILED = "Erreur FEC";

/** The file of all entries of one exercise that the tax office may ask for. */
export function EntriesExport(props: { siren: string; caller: SettingsMcp }) {
  const platform = usePlatform();
  const exercises = createCompanyRead(props.caller, "exercises");
  const [chosen, choose] = createSignal<string>();
  const task = createTask(FAILED);

  const list = () =>
    (exercises.value() ?? []).map(({ id, start_date, end_date, stage }) => ({
      id: String(id),
      start: String(start_date),
      end: String(end_date),
      isOpen: stage === "open",
    }));
  const exercise = () => list().find(({ id }) => id === chosen()) ?? list()[0];

  const exportEntries = (withPieces: boolean) =>
    task.start(async () => {
      const of = exercise();
      if (!of) return;
      const output_path = await platform.saveFilePickerDialog({
        title: "Exporter le FEC",
        defaultPath: entriesFileName(props.siren, of.end, withPieces),
      });
      if (!output_path) return;
      const params = {
        start_date: of.start,
        end_date: of.end,
        with_pieces: withPieces,
        output_path,
      };
      const answer = await props.caller.mcpCall(
        "fec_action",
        mcpActionArgs("EXPORT", params, {
          reason: "Export FEC demandé depuis les paramètres société.",
          basis: { kind: "ui_click", ref: `settings:fec-export:${of.id}` },
        }),
      );
      if (answer.status === "ERROR") throw new Error(String(answer.message ?? answer.error));
      const rows = Number(answer.rows ?? 0);
      const pieces = Number(answer.pieces_included ?? 0);
      if (rows > 0) {
        const included =
          withPieces && pieces > 0 ? `, ${pieces} ${pieces > 1 ? "pièces" : "pièce"}` : "";
        showToast({
          variant: "success",
          title: "FEC exporté",
          description: `${rows} ${rows > 1 ? "écritures" : "écriture"}${included}`,
        });
      } else {
        showToast({
          variant: "error",
          title: "FEC vide",
          description: "Aucune écriture approuvée pour cet exercice.",
        });
      }
    });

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
              label={({ start, end }) => `${start} → ${end}`}
              variant="secondary"
              size="small"
              triggerVariant="settings"
              triggerProps={{ "aria-label": "Exercice" }}
              onSelect={(next) => choose(next?.id)}
            />
            <SettingsBadge tone={current().isOpen ? "warning" : "success"}>
              {current().isOpen ? "Ouvert" : "Clôturé"}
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

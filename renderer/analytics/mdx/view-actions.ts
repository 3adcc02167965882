/*
 * Saves a view, generates a report from a template and exports what is drawn as a PDF. Each action
 * runs in a task of its own, takes what it needs from the desk, calls a tool of the database and
 * then tells the outcome by toasts, events or a new tab. Actions and tasks are returned side by
 * side.
 */
import { answerOrThrow } from "../../data/calls/answers";
import { useDatabase } from "../../data/context";
import { analyticsTab } from "../../data/tabs";
import { createTask } from "../../forms/task";
import { tellChange } from "../../forms/tell-change";
import { announce } from "../../foundation/window-events";
import { showToast } from "../../kit/toast/toast";
import { useFile } from "../../state/files/context";
import { useFolderOpener } from "../../state/files/open-folder";
import { getFilename } from "../../sync/requests/path-names";
import { analyticsDisplayTitle } from "../files/files";
import { REPORT_COMPANY_SQL } from "./company-sql";
import { pdfPayload } from "./pdf-payload";
import type { ViewDesk } from "./view-desk";

/** What one can do with a view besides reading it. */
export function createViewActions(desk: ViewDesk) {
  const database = useDatabase();
  const files = useFile();
  const openFolder = useFolderOpener();
  // Needs no title for failures here: tellChange is given one for this call.
  const saving = createTask();
  const generating = createTask("Erreur de génération");
  const exporting = createTask("Erreur export PDF");
  const { place } = desk;

  const save = () =>
    saving.start(async () => {
      // Path and text are taken once, before the first wait: one may go on typing, and keep has to
      // be told exactly what was sent.
      const { path } = place;
      const content = desk.text() ?? "";
      const saved = await tellChange(
        database,
        ({ mcpCall }) => mcpCall("view_write", { path, content }),
        "Enregistrement impossible",
      );
      // What was typed and the code stay as they are, so one can try again.
      if (!saved) return;
      // Read again before keep: once the typed text is dropped, the desk shows the stored one,
      // which would still be the former.
      await files.load(path, { force: true });
      desk.keep(content);
      // Back to the drawn view unless something was typed during the save: with "A" saved and "AB"
      // typed meanwhile, the code stays open.
      desk.setCode(desk.isChanged());
    });

  const generate = () =>
    generating.start(async () => {
      const [header, period] = [desk.header(), desk.period()];
      if (!header) return;
      if (!period) {
        showToast({
          title: "Aucune période sélectionnée",
          description: "Sélectionnez une période de travail pour générer ce rapport.",
        });
        return;
      }
      const name = getFilename(place.path).replace(/\.mdx$/, "");
      const title = desk.told(header.title);
      const { periodId, label = "" } = period;
      // Markers are texts that the agent has to write, so the tool is not called: the agent gets a
      // prompt with period and template, where "views/bilan.mdx" is named "bilan".
      if (desk.markers().length > 0) {
        const prompt = `Générez le rapport « ${title} » pour la période ${label} (period_id=${periodId}, template=${name}).`;
        announce("tolvo-inject-prompt", { prompt });
        return;
      }
      // A failed answer throws, which skips the toast, the event and the tab below.
      const { relative_path } = answerOrThrow(
        await database.mcpCall("report_generate", {
          template_path: place.path,
          period_id: periodId,
        }),
      );
      showToast({ variant: "success", title: "Rapport généré", description: relative_path });
      announce("tolvo-views-changed", { path: relative_path, action: "created" });
      const report = { title, mdxType: "report", period: label } as const;
      place.openTab?.(analyticsTab(relative_path, analyticsDisplayTitle(report), header.icon));
    });

  const exportPdf = () =>
    exporting.start(async () => {
      // Held for the whole export, so that the wait, the check for failures and the payload
      // concern the same drawing even if the view is drawn anew meanwhile.
      const drawing = desk.drawing();
      if (!drawing) return;
      // Failures are asked for only after everything has arrived; before that, a source still
      // loading could fail unnoticed.
      await drawing.arrived();
      if (drawing.hasFailed()) {
        throw new Error(
          "Une partie des données n’a pas pu être lue\u00a0: le PDF serait incomplet.",
        );
      }
      // A report without its company's name is better than none.
      const [company] = await database.query(REPORT_COMPANY_SQL).catch(() => []);
      // Empty while a placeholder in it has no value, so no raw placeholder gets into the PDF or
      // its name.
      const title = desk.told(drawing.view.header.title);
      const period = desk.told(drawing.view.header.period);
      const payload = pdfPayload(drawing, { title, period, company });
      const { path } = answerOrThrow(
        await database.mcpCall("report_export_pdf", {
          payload: JSON.stringify(payload),
          // With its period: reports of several years lie in one folder.
          filename: analyticsDisplayTitle({ title, mdxType: "report", period }),
        }),
      );
      showToast({
        variant: "success",
        title: "PDF exporté",
        description: path,
        actions: [{ label: "Ouvrir le dossier", onClick: () => void openFolder(path) }],
      });
      place.openTab?.(files.tab(path));
    });

  return { save, saving, generate, generating, exportPdf, exporting };
}

export type ViewActions = ReturnType<typeof createViewActions>;

/*
 * Lists the application's documents that are no longer in their default state and restores them
 * one at a time. Each factory row is paired with the entry of the same name, and the resulting
 * status decides whether it is listed and how it is described.
 */
import type { FactoryRow } from "../../../analytics/factory/records";
import {
  type AnalyticsEntry,
  type AnalyticsFiles,
  entryStatus,
} from "../../../analytics/files/files";
import { TolvoButton } from "../../../kit/button/tolvo-button";
import { useDialog } from "../../../kit/dialog/stack";
import { filterFactoryRestoreItems } from "../../../state/sessions/filters";
import { RestoreRow, SearchableRestoreDialog } from "../picker-dialog";
import { analyticsSections } from "./sections";

/** Brings back documents of the application that were changed or deleted. */
export function DialogRestoreFactory(props: {
  files: AnalyticsFiles;
  entries: readonly AnalyticsEntry[];
  factory: readonly FactoryRow[];
}) {
  const dialog = useDialog();
  const { restore } = analyticsSections[props.files.directory];
  // Worked out once, when the dialog is built. The list does not follow later changes, and a
  // finished restoration closes the dialog.
  const items = props.factory
    .map((factory) => {
      const entry = props.entries.find(({ name }) => name === factory.name);
      // The row in hand replaces any `factory` the entry carries, so the status is measured
      // against the rows given to this dialog.
      return { factory, entry, status: entry ? entryStatus({ ...entry, factory }) : "deleted" };
    })
    .filter(({ status }) => status !== "default");

  return (
    <SearchableRestoreDialog
      title={restore.title}
      placeholder={restore.placeholder}
      items={items}
      emptyText={restore.empty}
      filter={filterFactoryRestoreItems}
      row={({ factory, entry, status }) => (
        <RestoreRow
          label={factory.title}
          description={status === "deleted" ? "Supprimée" : "Modifiée"}
        >
          <TolvoButton
            variant="secondary"
            size="small"
            onClick={async () => {
              // A deleted document has no entry and so passes no path. The dialog closes only
              // after the restoration has succeeded; an error leaves it open.
              await props.files.restore(factory, entry?.path);
              dialog.close();
            }}
          >
            Restaurer
          </TolvoButton>
        </RestoreRow>
      )}
    />
  );
}

/*
 * Lists the company's vehicles and leads to the form of a new one or to the view of one. The rows
 * and both views share a single reading, so they draw on the same list. The part carries the
 * moves: a row calls show with its id, and both views come back through showList.
 */
import { createMemo, Show } from "solid-js";
import { SettingsOpenRow } from "../../blocks/open-row";
import { useCompanyBooks } from "../../company-books";
import { createCompanyRead } from "../../company-reads";
import { ListRows, ListTab } from "../record/list-tab";
import { createPart } from "../record/part";
import { CreateVehicleView } from "./create-vehicle";
import { EditVehicleView } from "./edit-vehicle";
import { createVehicleRecord, describeVehicle, type VehiclesReading } from "./vehicle-record";

/** The private vehicles whose kilometres for work the company pays. */
export function SettingsVehicles() {
  const books = useCompanyBooks();
  const reading = createCompanyRead(books, "vehicles");
  const part = createPart(books);
  // Empty while the reading has no value. Ids are strings, which stay equal when the list is read
  // anew with other objects.
  const ids = createMemo(() => reading.value()?.map(({ id }) => id) ?? []);

  return (
    <ListTab
      title="Véhicules"
      description="Véhicules déclarés pour le calcul des IK (barème DGFIP)"
      addLabel="Ajouter"
      reading={reading}
      part={part}
      ids={ids()}
      newRecord={() => <CreateVehicleView reading={reading} onBack={part.showList} />}
      record={(id) => <EditVehicleView reading={reading} vehicleId={id()} onBack={part.showList} />}
    >
      <ListRows ids={ids()} empty="Aucun véhicule déclaré.">
        {(id) => <VehicleRow reading={reading} id={id} onOpen={() => part.show(id)} />}
      </ListRows>
    </ListTab>
  );
}

function VehicleRow(props: { reading: VehiclesReading; id: string; onOpen: () => void }) {
  // The row reads its vehicle through the same kind of record as the edit view, though it changes
  // nothing.
  const record = createVehicleRecord(props.reading, () => props.id);
  return (
    <Show when={record.value()}>
      {(vehicle) => (
        <SettingsOpenRow
          record={props.id}
          title={vehicle().label}
          description={describeVehicle(vehicle())}
          onOpen={props.onOpen}
        />
      )}
    </Show>
  );
}

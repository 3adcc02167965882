/*
 * Shows the third party of a piece as rows of fields, with up to two notices above them. What may
 * be edited, the piece's nature and the offered actions all come from the desk, while the party
 * comes in as a prop. A saved field calls the desk's refresh, and the rows read the piece again
 * through readAgain.
 */
import { Show } from "solid-js";
import type { ThirdPartyRecord } from "../../platform/accounting/records/third-parties";
import { Alert } from "../forms/alert";
import { THIRD_PARTY_CONFIG } from "../forms/entities/entity-configs";
import { EntityFieldRows } from "../forms/entities/entity-rows";
import { recordOf } from "../foundation/values";
import { announce } from "../foundation/window-events";
import type { PieceDesk } from "./piece-desk";

/** The books know customers and suppliers; an employee is neither, and no company. */
const EMPLOYEE_CONFIG = {
  ...THIRD_PARTY_CONFIG,
  searchCompany: false,
  fields: THIRD_PARTY_CONFIG.fields.filter(
    ({ key }) => !["role", "registration_number", "vat_number"].includes(key),
  ),
};

/** Who stands on the other side. A name that other pieces bear too isn't changed from one of them. */
export function PieceParty(props: {
  readonly desk: PieceDesk;
  readonly party: ThirdPartyRecord | null;
}) {
  // The count includes this piece, so one is taken off. A count of 3 gives 2, which picks the
  // plural sentence and fixes the name; a missing party or count stands for 1 and gives 0, which
  // leaves the name free.
  const others = () => (props.party?.piece_count ?? 1) - 1;
  const isEmployee = () => props.desk.detail()?.document.nature === "BULLETIN_PAIE";
  const isEditable = () => props.desk.capability("annotation-tiers").editable;
  /** Of an invoice written here, with the way to change it: its paper doesn't follow this record. */
  const invoice = () => {
    // Doubles as the test for the notice: where this action isn't offered, the result is undefined
    // and no notice shows, whatever the names are.
    const way = props.desk.offered().find(({ id }) => id === "correct_invoice");
    // The receiver as the source file holds it. Its name is compared with the party's, and the
    // notice shows only while the two differ.
    const data = recordOf(props.desk.detail()?.source_file?.extract_json?.receiver);
    return way && { way: way.label, name: data.nom };
  };
  return (
    <Show when={props.party} fallback={<p>Aucun tiers rattaché.</p>}>
      {(party) => (
        <>
          <Show when={isEditable() && others() > 0}>
            <p class="piece-reason">
              {others() > 1 ? `${others()} autres pièces portent` : "Une autre pièce porte"} ce nom.
              Si celle-ci vient d'un autre tiers, corrigez-le dans ses données.
            </p>
          </Show>
          <Show when={invoice()?.name !== party().name && invoice()}>
            {(written) => (
              <Alert icon="link" title="La facture porte un autre nom">
                <p>Elle est toujours adressée à « {String(written().name)} ».</p>
                <button
                  type="button"
                  class="tolvo-canon-alert-link"
                  onClick={() =>
                    announce("tolvo-correct-piece", { doc_id: props.desk.docId, view: "factures" })
                  }
                >
                  {written().way}
                </button>
              </Alert>
            )}
          </Show>
          <EntityFieldRows
            config={isEmployee() ? EMPLOYEE_CONFIG : THIRD_PARTY_CONFIG}
            entityId={party().id}
            record={{ ...party() }}
            readOnly={!isEditable()}
            fixed={others() > 0 ? ["name"] : []}
            read={props.desk.readAgain}
            onSaved={props.desk.refresh}
          />
        </>
      )}
    </Show>
  );
}

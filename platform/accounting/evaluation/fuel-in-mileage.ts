/*
 * Keeps fuel from counting beside a mileage claim of the same year. Whichever paper is evaluated
 * asks about the other: a fuel purchase looks for a claim, a claim looks for fuel that is already
 * booked, and reverseFuel undoes the latter. Both searches find nothing while the company has a
 * vehicle of its own or on lease. The ties have fuel looked at again when a claim changes.
 */
import type { Reader } from "../core/database";
import { type RowChange, rowOf } from "../core/recorded";
import { changedMeanwhile } from "../core/refusal";
import { inWork, type TiesOf } from "../core/ties";
import type { ChangeCall } from "../core/tool";
import { reverseDocument } from "../entries/reverse";
import { answerSql } from "../pieces/answers";
import { choices, type Raised, raise } from "../pieces/blocking";
import type { Piece } from "../pieces/facts";
import { counted } from "../records/counted";
import { todayIso } from "../records/days";
import { formatAmount, total } from "../records/money";
import { isFuel } from "./deliveries";

const isClaim = (piece: string) => `${piece}.metadata->>'type_od' = 'ik_bareme'`;
/**
 * Queries that use this must name the two documents other and mine; the year is that of the
 * papers, not of their booking.
 */
const sameYear = "date_trunc('year', other.doc_date) = date_trunc('year', mine.doc_date)";

/** In SQL: fuel may as well be for a vehicle of the company, bought or leased. */
const hasVehicle = `(
  EXISTS (SELECT 1 FROM fixed_asset WHERE account_code LIKE '2182%' AND disposal_date IS NULL)
  OR EXISTS (SELECT 1 FROM document lease WHERE counts(lease)
    AND lease.metadata->>'accounting_category' = 'credit_bail_vehicule'))`;

/** The official allowance for a private vehicle holds its fuel: a ticket of it would count that once more. */
export async function fuelQuestions(tx: Reader, piece: Piece): Promise<Raised[]> {
  const { facts } = piece;
  if (facts.kind === "entry" && facts.entryKind === "ik_bareme") return bookedFuel(tx, piece);
  if (
    facts.kind !== "invoice" ||
    facts.side === "sale" ||
    facts.category !== "carburant_vehicule"
  ) {
    return [];
  }
  // The oldest claim is taken, so one added later in the year doesn't change which vehicle the
  // question is about.
  const claim = await tx.first<{ id: string; vehicle: string }>(
    `SELECT other.id, other.metadata->>'vehicle_id' AS vehicle
     FROM document other JOIN document mine ON mine.id = $1
     WHERE ${isClaim("other")} AND counts(other) AND ${sameYear} AND NOT ${hasVehicle}
     ORDER BY other.created_at LIMIT 1`,
    [piece.id],
  );
  // Object() turns missing details into an empty object, so a ticket without them is still asked
  // about.
  if (!claim || Object(piece.data?.fuel_details).is_company_vehicle) return [];
  return [
    raise(
      "fuel_in_mileage",
      "Les indemnités kilométriques de l’année comprennent le carburant. Celui-ci est-il pour le même véhicule\u00a0?",
      {
        // The claims of the next months say nothing else.
        about: [claim.vehicle],
        details: { context: { other_document_id: claim.id } },
        ...choices(
          { value: "reject", label: "Oui, écarter cette pièce" },
          { value: "keep", label: "Non, pour un autre" },
        ),
      },
    ),
  ];
}

/** Approved pieces ask nothing, so that the claim does. */
async function bookedFuel(tx: Reader, { id }: Pick<Piece, "id">): Promise<Raised[]> {
  const fuel = await findBookedFuel(tx, id);
  if (fuel.length === 0) return [];
  const ids = fuel.map((one) => one.id);
  const sum = formatAmount(total(fuel.map(({ amount }) => amount)));
  return [
    raise(
      "fuel_in_mileage",
      `Ces indemnités comprennent le carburant, et ${counted(fuel.length, "achat")} de carburant (${sum}) de l’année comptent à part. Était-ce pour ce véhicule\u00a0?`,
      {
        about: ids,
        details: { context: { fuel_document_ids: ids } },
        ...choices(
          { value: "reverse", label: "Oui, les contrepasser" },
          { value: "keep", label: "Non, pour un autre" },
        ),
      },
    ),
  ];
}

/**
 * Fuel leaves the list once it has an answer of its own or stands among the papers that an answer
 * on another claim was about. The claim itself is exempt: its own recorded answer would otherwise
 * hide the tickets from reverseFuel.
 */
const findBookedFuel = (tx: Reader, claimId: string) =>
  tx.all<{ id: string; amount: number }>(
    `SELECT other.id, other.amount FROM document other JOIN document mine ON mine.id = $1
     WHERE ${isFuel("other")} AND other.stage = 'done' AND ${sameYear} AND NOT ${hasVehicle}
       AND ${answerSql("other", "fuel_in_mileage")} IS NULL
       AND NOT EXISTS (SELECT 1 FROM document claim WHERE ${isClaim("claim")}
         AND claim.id <> mine.id
         AND claim.metadata #> '{answers,fuel_in_mileage,about}' ? other.id)
     ORDER BY other.doc_date, other.id`,
    [claimId],
  );

export async function reverseFuel(call: ChangeCall, claimId: string): Promise<void> {
  // The list is read anew, not taken from the question, so tickets reversed or answered since then
  // drop out; with none left the call fails.
  const fuel = await findBookedFuel(call.tx, claimId);
  if (fuel.length === 0) throw changedMeanwhile("Ces pièces ont");
  for (const { id } of fuel) await reverseDocument(call, id, todayIso());
}

const isOfClaim = (change: RowChange) => Object(rowOf(change).metadata).type_od === "ik_bareme";

/**
 * The ids serve to tell whether a claim changed at all: none gives no rows, one or more gives fuel
 * of any year, since fuelQuestions checks the year itself.
 */
export const fuelTies: TiesOf = (changed) => [
  [
    changed.in("document").where(isOfClaim).ids,
    `SELECT id FROM document WHERE cardinality($::text[]) > 0 AND ${isFuel("document")}
       AND (${inWork} OR document.stage = 'rejected')`,
  ],
];

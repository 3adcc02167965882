/*
 * Turns the loosely typed data of a piece into the fields of a contract record. The two maps
 * translate French codes into the record's own; a missing code is looked up as "undefined" and
 * gives undefined, not an error. The other values pass through as they were told, typed unknown.
 */
import type { CommitmentRecord } from "./commitments";
import type { Nature } from "./labels";

type Told = Readonly<Record<string, unknown>>;
type Meant<Code> = Readonly<Record<string, Code>>;

export const contractTypes: Meant<CommitmentRecord["type"]> = {
  bail: "LEASE",
  emprunt: "LOAN",
  garantie: "GUARANTEE",
  autre: "OTHER",
};

export const frequencies: Meant<CommitmentRecord["frequency"]> = {
  mensuelle: "MONTHLY",
  trimestrielle: "QUARTERLY",
  semestrielle: "SEMIANNUAL",
  annuelle: "ANNUAL",
  ponctuelle: "ONE_TIME",
};

interface ToldPiece {
  readonly nature: Nature;
  readonly third_party_id: string | null;
  readonly data: Told;
}

/** What a piece tells of the contract that is recorded from it. */
export function toldContract({ nature, third_party_id, data }: ToldPiece) {
  // Object() makes an empty object of a null or absent hint, so the reads below give undefined
  // instead of throwing.
  const hint: Told = nature === "ENGAGEMENT" ? data : Object(data.engagement_hint);
  return {
    type: contractTypes[String(hint.type_engagement)],
    label: data.objet ?? data.description,
    third_party_id,
    start_date: hint.date_debut ?? hint.date_debut_estimee,
    end_date: hint.date_fin ?? hint.date_fin_estimee,
    frequency: frequencies[String(hint.frequence)],
    period_amount: hint.montant_periode,
  };
}

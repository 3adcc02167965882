import { isSiren } from "../../../platform/accounting/records/check-digits";
import { todayIso } from "../../../platform/accounting/records/days";
import { normalizeSiren } from "../../forms/company-search/identity";
import { parseDisplayDate } from "../../tables/date-field/days";
import type { CompanyIdentity } from "../company/company-info-form";

export interface Fault {
  readonly text: string;
  readonly field?: "siren" | "name";
}

/** Why no company can be made of what was entered, by hand or from the register. */
export function faultOf(identity: CompanyIdentity, isByHand: boolean): Fault | undefined {
  const siren = normalizeSiren(identity.siren);
  if (siren.length !== 9) {
    return { text: "SIREN invalide\u00a0: 9 chiffres attendus.", field: "siren" };
  }
  if (!isSiren(siren)) {
    return { text: "Aucune société n’a ce SIREN\u00a0: vérifiez ses chiffres.", field: "siren" };
  }
  if (!identity.name.trim()) return { text: "Raison sociale requise.", field: "name" };
  const founded = parseDisplayDate(identity.creationDate);
  if (founded === undefined) {
    return { text: "Date de création illisible\u00a0: écrivez-la comme 31/12/2026." };
  }
  // The register knows companies that begin later, and its day can't be changed here.
  return isByHand && founded > todayIso()
    ? { text: "La date de création est à venir\u00a0: vérifiez-la." }
    : undefined;
}

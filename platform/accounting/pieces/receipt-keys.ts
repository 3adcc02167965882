import { plainName } from "../records/names";
import type { Data } from "./facts";

/**
 * Some readers give a receipt the keys of an invoice. No field of a receipt shows them: they fill its own
 * ones, and go, so that what is typed there holds.
 */
export function withReceiptKeys(data: Data): Data {
  const { date_facture, numero_facture, sender, ...own } = data;
  const { nom, country_code } = Object(sender);
  const read = { date_frais: date_facture, numero_ticket: numero_facture, emetteur: nom };
  const untold = Object.entries(read).filter(([key, value]) => value && !own[key]);
  const receipt: Data = { ...own, ...Object.fromEntries(untold) };
  if (!nom) return receipt;
  // Of another issuer only the country is left, which his VAT depends on.
  const isSame = plainName(String(nom)) === plainName(String(receipt.emetteur));
  const known = isSame ? Object(sender) : country_code && { country_code };
  return { ...receipt, sender: { ...known, nom: receipt.emetteur } };
}

/** Who issued a receipt, as the sender of an invoice. */
export function withSender(data: Data): Data {
  const sender = Object(data.sender);
  return {
    ...data,
    sender: {
      ...sender,
      nom: data.emetteur,
      registration_number: data.registration_number ?? sender.registration_number,
      country_code: data.country_code ?? sender.country_code,
    },
  };
}

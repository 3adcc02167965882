import type { Reader } from "../core/database";
import type { Caller } from "../core/tool";
import { findPiece } from "../pieces/data";
import { cameAsFile } from "../pieces/invoice-series";
import { isNameCorrected, plainName } from "../records/names";
import type { Buyer } from "./invoice";
import { writtenOrder } from "./written-order";

type Order = ReturnType<typeof writtenOrder>;

/** The order of an own invoice as it was written last. */
export async function orderBefore(tx: Reader, id: string): Promise<Order> {
  const { extract_json: data } = await findPiece(tx, id);
  if (!data?.facture) throw cameAsFile();
  return writtenOrder(data);
}

/** What is known of the customer: by this invoice, as long as it goes to him, else by his record. */
export async function knownBuyer(
  tx: Reader,
  { actor }: Caller,
  name: string,
  before: Order | undefined,
): Promise<Partial<Buyer>> {
  if (actor !== "LLM") return {};
  if (before && isNameCorrected(before.buyer.name, name)) return before.buyer;
  const [party, other] = await tx.all<Partial<Buyer>>(
    `SELECT registration_number AS siret, vat_number, address->>'line1' AS street,
       address->>'postal_code' AS postal_code, address->>'city' AS city, country_code, email
     FROM third_party WHERE lower(name) = lower($1) AND role IN ('CLIENT', 'BOTH') LIMIT 2`,
    [name],
  );
  return party && !other ? party : {};
}

/** What a line that is told anew leaves out; its text says which one it is. */
export const lineBefore = (
  { actor }: Caller,
  before: Order | undefined,
  { description }: { readonly description: string },
) =>
  actor === "LLM"
    ? before?.lines.find((line) => plainName(line.description) === plainName(description))
    : undefined;

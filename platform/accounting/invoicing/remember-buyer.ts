import type { Columns, Reader, Transaction } from "../core/database";
import type { ChangeCall } from "../core/tool";
import { findOrCreate } from "../pieces/third-parties";
import type { Buyer } from "./invoice";

/** What an invoice and the customer's record both tell of him. */
interface Contact {
  readonly registration_number: string | null;
  readonly vat_number: string | null;
  readonly email: string | null;
  readonly country_code: string | null;
  readonly address: Readonly<Record<string, string | null>> | null;
}

/** A country is only told where someone chose it. */
export type ChosenBuyer = Omit<Buyer, "country_code"> & {
  readonly country_code?: string | undefined;
};

/**
 * The customer of an invoice that is being written, with what it tells of him for the next one. Nothing
 * when several bear his name.
 */
export async function rememberBuyer(
  { tx, caller }: Pick<ChangeCall, "tx" | "caller">,
  buyer: ChosenBuyer,
  invoiceId: string | undefined,
): Promise<string | null> {
  const { name, siret, vat_number, country_code, email } = buyer;
  const address = { line1: buyer.street, postal_code: buyer.postal_code, city: buyer.city };
  const registrationNumber = siret?.replace(/\s/g, "") || undefined;
  const before = invoiceId ? await toldBefore(tx, invoiceId) : undefined;
  const numbers = { registration_number: registrationNumber ?? null, vat_number };
  if (invoiceId && before && caller.actor === "USER")
    await putNumbersRight(tx, { name, invoiceId }, before, { ...numbers, country_code });
  const found = await findOrCreate(tx, {
    role: "CLIENT",
    party: {
      name,
      registrationNumber,
      vatNumber: vat_number ?? undefined,
      country: country_code,
      address: Object.fromEntries(
        Object.entries(address).flatMap(([key, value]) => (value ? [[key, value]] : [])),
      ),
    },
  });
  if ("several" in found) return null;
  const record = await tx.first<Contact>(
    "SELECT registration_number, vat_number, email, country_code, address FROM third_party WHERE id = $1",
    [found.id],
  );
  const told = { ...numbers, email, address, country_code: country_code ?? null };
  const news = record && newsOf(told, before, record, caller.actor === "USER");
  if (news && Object.keys(news).length > 0) await tx.update("third_party", found.id, news);
  return found.id;
}

const toldBefore = (tx: Reader, invoiceId: string) =>
  tx.first<Contact>(
    `SELECT regexp_replace(client->>'registration_number', '\\s', '', 'g') AS registration_number,
       client->>'vat_number' AS vat_number, client->>'email' AS email,
       client->>'country_code' AS country_code, client->'address' AS address
     FROM document JOIN source_file file ON file.id = source_file_id
     CROSS JOIN LATERAL (SELECT extract_json->'facture'->'client' AS client) told
     WHERE document.id = $1`,
    [invoiceId],
  );

/**
 * A number that the customer's record has from this invoice, and that its owner corrects or clears there. Left
 * as it was, it would come back with the next invoice, or make another customer of him: numbers tell who is who.
 */
async function putNumbersRight(
  tx: Transaction,
  { name, invoiceId }: { readonly name: string; readonly invoiceId: string },
  before: Contact,
  now: Pick<Contact, "registration_number" | "vat_number"> & Pick<ChosenBuyer, "country_code">,
): Promise<void> {
  for (const key of ["registration_number", "vat_number"] as const) {
    if (!before[key] || now[key] === before[key]) continue;
    const record = await tx.first<{ id: string }>(
      `SELECT id FROM third_party party WHERE lower(name) = lower($1) AND ${key} = $2
         AND ${now[key] ? `NOT EXISTS (SELECT FROM third_party WHERE ${key} = $3)` : cameWith(key)}`,
      [name, before[key], now[key] ?? invoiceId],
    );
    if (!record) continue;
    // The country may have followed from the wrong number.
    const country = now.country_code && { country_code: now.country_code };
    await tx.update("third_party", record.id, { [key]: now[key], ...country });
  }
}

/** An invoice that leaves out a number known from elsewhere says nothing against it. */
const cameWith = (key: "registration_number" | "vat_number") =>
  `EXISTS (SELECT FROM audit_change told JOIN audit_change piece USING (correlation_id)
     WHERE told.table_name = 'third_party' AND told.row_id = party.id
       AND (told.op = 'insert' OR told.before ? '${key}')
       AND piece.table_name = 'document' AND piece.row_id = $3)`;

const places = ["line1", "postal_code", "city"] as const;
const areSame = (one: Contact["address"], other: Contact["address"]) =>
  places.every((place) => (one?.[place] || null) === (other?.[place] || null));

/**
 * What an old invoice says may have been cleared since: only what is new on it counts. Its owner may
 * also correct the record that way; the agent only fills its gaps.
 */
function newsOf(
  told: Contact,
  before: Contact | undefined,
  record: Contact,
  isOwner: boolean,
): Columns {
  const fields = (["registration_number", "vat_number", "email"] as const).filter((key) => {
    const isNew = told[key] !== null && told[key] !== (before?.[key] ?? null);
    return isNew && (!record[key] || (isOwner && key === "email" && told.email !== record.email));
  });
  const isMoved = [null, before?.address ?? null, record.address].every(
    (known) => !areSame(told.address, known),
  );
  // Half an address says nothing against a whole one.
  const isBetter = areSame(record.address, null) || (isOwner && Boolean(told.address?.line1));
  return {
    ...Object.fromEntries(fields.map((key) => [key, told[key]])),
    ...(isMoved &&
      isBetter && {
        address: Object.fromEntries(
          Object.entries({
            ...told.address,
            // The floor or the service stays as long as the street does.
            line2: told.address?.line1 === record.address?.line1 ? record.address?.line2 : null,
          }).filter(([, value]) => value),
        ),
        ...(told.country_code && { country_code: told.country_code }),
      }),
  };
}

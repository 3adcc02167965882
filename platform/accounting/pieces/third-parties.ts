import type { Reader, Transaction } from "../core/database";
import { inWork, type TiesOf } from "../core/ties";
import type { ResolutionSchema } from "../records/blockings";
import { plainName, sirenIn, withoutAccents } from "../records/names";
import { countryOf } from "../records/third-parties";
import { type Raised, raise } from "./blocking";
import { changeColumns } from "./columns";
import { type CompanyFacts, isCompany } from "./company-facts";
import type { EntryFacts, Facts, Party, Piece } from "./facts";
import { hasSection } from "./progress";

type Role = "CLIENT" | "SUPPLIER";

export interface Counterparty {
  readonly party: Party;
  readonly role: Role;
}

/** Who stands on the other side of a piece. */
export function counterpartyOf(
  facts: Facts,
  company: CompanyFacts | undefined,
): Counterparty | undefined {
  const named = (name: string | undefined): Counterparty | undefined =>
    name ? { party: nobodyElse(name), role: "SUPPLIER" } : undefined;
  switch (facts.kind) {
    case "invoice": {
      const party = facts.side === "sale" ? facts.receiver : facts.sender;
      if (!party || (company && isCompany(party, company))) return undefined;
      return { party, role: facts.side === "sale" ? "CLIENT" : "SUPPLIER" };
    }
    case "payslip":
      return named(facts.employee);
    case "tax_notice":
      return named(facts.authority);
    case "commitment":
      return named(facts.partner);
    default:
      return undefined;
  }
}

function nobodyElse(name: string): Party {
  return {
    name,
    registrationNumber: undefined,
    vatNumber: undefined,
    country: undefined,
    address: {},
  };
}

/** Tells whether a stored third party still belongs to what the piece says. */
export function counterpartyKey({ party, role }: Counterparty): string {
  return `${role} ${sirenIn(party.registrationNumber) ?? party.vatNumber ?? plainName(party.name)}`;
}

interface StoredParty {
  readonly id: string;
  readonly name: string;
  readonly role: Role | "BOTH";
  readonly registration_number: string | null;
  readonly vat_number: string | null;
}

/** Whom a piece belongs to, with what is still to ask about it. */
interface Identified {
  readonly id: string | null;
  readonly name: string | null;
  readonly questions: readonly Raised[];
}

/** Keeps the third party of a piece as long as its data name the same one, else finds it. */
export async function identify(
  tx: Transaction,
  piece: Piece,
  company: CompanyFacts | undefined,
): Promise<Identified> {
  if (piece.facts.kind === "entry") await createWrittenParties(tx, piece.facts);
  const counterparty = counterpartyOf(piece.facts, company);
  const needed = hasSection(piece.nature, "tiers") && piece.facts.kind !== "tax_notice";
  if (!counterparty) {
    const name = await thirdPartyName(tx, piece.thirdPartyId);
    const missing = needed && !piece.thirdPartyId;
    return { id: piece.thirdPartyId, name, questions: missing ? [missingParty()] : [] };
  }
  const key = counterpartyKey(counterparty);
  // Some were kept with "œ".
  const former = withoutAccents(piece.counterparty ?? key);
  if (piece.thirdPartyId && former === key) {
    await keep(tx, piece, piece.thirdPartyId, key);
    return {
      id: piece.thirdPartyId,
      name: await thirdPartyName(tx, piece.thirdPartyId),
      questions: [],
    };
  }
  const found = await findOrCreate(tx, counterparty);
  if ("several" in found) {
    await changeColumns(tx, piece.id, { third_party_id: null });
    return { id: null, name: counterparty.party.name, questions: [severalParties(found.several)] };
  }
  await keep(tx, piece, found.id, key);
  return { id: found.id, name: await thirdPartyName(tx, found.id), questions: [] };
}

/** Opening balances name the clients and suppliers of the time before, a line each. */
async function createWrittenParties(tx: Transaction, { lines }: EntryFacts): Promise<void> {
  const stored = await tx.all<{ name: string }>("SELECT name FROM third_party");
  const known = new Set(stored.map(({ name }) => plainName(name)));
  for (const { account, thirdParty } of lines) {
    if (!thirdParty || !/^4[01]/.test(account) || known.has(plainName(thirdParty))) continue;
    const role = account.startsWith("41") ? "CLIENT" : "SUPPLIER";
    await findOrCreate(tx, { party: nobodyElse(thirdParty), role });
  }
}

async function keep(tx: Transaction, piece: Piece, id: string, counterparty: string) {
  await changeColumns(tx, piece.id, { third_party_id: id });
  if (piece.counterparty === counterparty) return;
  await tx.run(
    `UPDATE document SET metadata = metadata || jsonb_build_object('counterparty', $2::text)
     WHERE id = $1`,
    [piece.id, counterparty],
  );
}

export async function thirdPartyName(tx: Reader, id: string | null): Promise<string | null> {
  const row =
    id && (await tx.first<{ name: string }>("SELECT name FROM third_party WHERE id = $1", [id]));
  return row ? row.name : null;
}

const choosing: ResolutionSchema = {
  layout: "fields",
  fields: { third_party_id: { type: "string", label: "Tiers", required: true } },
};

function missingParty(): Raised {
  return raise("tiers_missing", "Le tiers de cette pièce est inconnu.", {
    resolution_schema: choosing,
  });
}

function severalParties(parties: readonly StoredParty[]): Raised {
  return raise("counterparty_ambiguous", "Plusieurs tiers peuvent correspondre à cette pièce.", {
    details: {
      display: parties.map(({ name, registration_number }) => ({
        label: name,
        value: registration_number ?? "Sans numéro",
      })),
    },
    resolution_schema: choosing,
  });
}

type Found = { readonly id: string } | { readonly several: readonly StoredParty[] };

/** The third party of this name or number; a new one when there is none. */
export async function findOrCreate(tx: Transaction, counterparty: Counterparty): Promise<Found> {
  const { role } = counterparty;
  const fitting = await findFitting(tx, counterparty);
  const [found] = fitting;
  if (!found) return { id: await tx.insert("third_party", recordOf(counterparty)) };
  if (fitting.length > 1) return { several: fitting };
  if (found.role !== "BOTH" && found.role !== role) {
    await tx.update("third_party", found.id, { role: "BOTH" });
  }
  return { id: found.id };
}

/** Those that it may be, one left aside. */
export async function findFitting(
  tx: Reader,
  counterparty: Counterparty,
  aside = "",
): Promise<readonly StoredParty[]> {
  const { party } = counterparty;
  const load = (condition: string, ...values: unknown[]) =>
    tx.all<StoredParty>(
      `SELECT id, name, role, registration_number, vat_number FROM third_party
       WHERE NOT (coalesce(metadata->>'fec_generic', 'false') = 'true'
                  OR coalesce(metadata->>'identity_status', '') = 'generic_fec')
         AND id <> $1 AND ${condition}
       ORDER BY created_at, id`,
      [aside, ...values],
    );
  // Most invoices bear a number, which finds its third party among thousands.
  const numbered = party.registrationNumber
    ? await load("registration_number = $2", party.registrationNumber)
    : [];
  const fitting = matching(numbered.length > 0 ? numbered : await load("true"), party);
  const [only] = fitting;
  if (only && fitting.length === 1 && !(await isNamed(tx, only, party.name))) {
    // The number is that of one, the name that of another: either may have been misread.
    const name = plainName(party.name);
    return [only, ...(await load("true")).filter((one) => plainName(one.name) === name)];
  }
  if (fitting.length > 0) return fitting;
  // Whoever was renamed goes on printing his own name.
  return load(
    `id = (SELECT third_party_id FROM document
       WHERE metadata->>'counterparty' = $2 AND third_party_id IS NOT NULL
       ORDER BY created_at DESC, id DESC LIMIT 1)`,
    counterpartyKey(counterparty),
  );
}

/** Companies keep their number when they are renamed, and print names that no register knows. */
async function isNamed(
  tx: Reader,
  { id, name }: Pick<StoredParty, "id" | "name">,
  printed: string,
  aside = "",
): Promise<boolean> {
  if (plainName(name) === plainName(printed)) return true;
  const other = await tx.first(
    `SELECT 1 FROM document JOIN source_file file ON file.id = source_file_id
     WHERE third_party_id = $1 AND document.id <> $3
       AND lower($2) IN (lower(extract_json #>> '{sender,nom}'),
         lower(extract_json #>> '{receiver,nom}'), lower(extract_json->>'emetteur'))
     LIMIT 1`,
    [id, printed, aside],
  );
  return other !== undefined;
}

/** What to look at again where a piece went by its number to someone whom it names otherwise. */
export async function numberToCheck(
  tx: Reader,
  { id, thirdPartyId, facts }: Piece,
  company: CompanyFacts | undefined,
): Promise<string[]> {
  const printed = counterpartyOf(facts, company)?.party;
  const name = await thirdPartyName(tx, thirdPartyId);
  if (!printed || !name || !thirdPartyId) return [];
  if (!printed.registrationNumber && !printed.vatNumber) return [];
  if (await isNamed(tx, { id: thirdPartyId, name }, printed.name, id)) return [];
  return [
    `Le numéro de «\u00a0${printed.name}\u00a0» est celui du tiers «\u00a0${name}\u00a0», au compte duquel va cette pièce\u00a0: vérifiez-le sur le document.`,
  ];
}

/** Numbers identify; names only where one of the two has no number. */
export function matching<
  Stored extends Pick<StoredParty, "name" | "registration_number" | "vat_number">,
>(stored: readonly Stored[], party: Party): readonly Stored[] {
  const number = party.registrationNumber;
  const siren = sirenIn(number) ?? sirenIn(party.vatNumber);
  const vat = party.vatNumber?.toUpperCase();
  const sirenOf = (one: Stored) => sirenIn(one.registration_number) ?? sirenIn(one.vat_number);
  const byNumber = stored.filter(
    (one) => (siren && sirenOf(one) === siren) || (vat && one.vat_number?.toUpperCase() === vat),
  );
  // Branches of one company share its first nine digits.
  const exact = byNumber.filter((one) => one.registration_number === number);
  if (exact.length > 0) return exact.slice(0, 1);
  if (byNumber.length > 0) return byNumber;
  const name = plainName(party.name);
  return stored.filter((one) => plainName(one.name) === name && !(siren && sirenOf(one)));
}

export type PartyRecord = ReturnType<typeof recordOf>;

/** What a piece tells of its third party. */
export function recordOf({ party, role }: Counterparty) {
  const { line1, line2, postal_code, city } = party.address;
  return {
    name: party.name,
    role,
    registration_number: party.registrationNumber ?? null,
    vat_number: party.vatNumber ?? null,
    address: { line1, line2, postal_code, city },
    country_code: countryOf(party),
  };
}

/** Pending entries bear the names of their parties, and one choice less may settle a question. */
export const partyTies: TiesOf = (changed) => [
  [
    changed.telling("third_party", "name", "registration_number", "vat_number").ids,
    `SELECT id FROM document WHERE ${inWork} AND (third_party_id = ANY ($)
       OR blocking_reasons @> '[{"code": "counterparty_ambiguous"}]')
     UNION SELECT coalesce(txn.document_id, source_doc_id) FROM journal_entry_header header
     JOIN journal_entry_line line ON header_id = header.id
     LEFT JOIN bank_transaction txn ON txn.id = source_txn_id
     WHERE decision = 'PENDING' AND third_party_id = ANY ($)`,
  ],
];

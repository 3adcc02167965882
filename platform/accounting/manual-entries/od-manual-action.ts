/*
 * Turns manual entries sent through a tool call into saved documents. CREATE and UPDATE both end
 * in write, which picks a route by the kind of entry: a stock count is first turned into lines by
 * saveCount, while given lines go straight to save. There accounts and third parties are settled,
 * the entry is stored together with its possible reversal, and remarks are gathered for the caller
 * in to_check. The steps share the call's tx, and their order matters, because later ones need the
 * names or the id that earlier ones produce.
 */
import { z } from "zod";
import { entryKinds } from "../annotation/categories";
import type { Reader } from "../core/database";
import { amount, boolean, choice, day, optional, positiveAmount, text } from "../core/fields";
import { Refusal } from "../core/refusal";
import { type ActionTool, type ChangeCall, changes, reads } from "../core/tool";
import { loadChart } from "../entries/load-chart";
import { addParties } from "../pieces/add-parties";
import { refuseLocked } from "../pieces/data";
import { stockEntries } from "../records/stock";
import { allOf } from "../records/third-parties";
import { bookCorporateTax } from "./corporate-tax";
import { countStock, noteCount } from "./counted-stock";
import { coarserRemark, namelessRemark, openingRemarks } from "./entry-remarks";
import { asBefore } from "./lines-before";
import { refuseTwice, saveWithReversal } from "./save-entry";
import { suggest } from "./suggest";
import { isAccrual, openingKind } from "./written-entry";
import { findWrittenOff, forgottenVatRemark, lostVatRemark, waitingVatRemark } from "./written-off";

/**
 * Neither debit nor credit is required here, and save stores a missing one as null. The third
 * party can be told in three ways: by id, by name, or through document_id; save reduces them to
 * one name.
 */
const line = z.object({
  compte: text,
  libelle: optional(text),
  debit: optional(amount),
  credit: optional(amount),
  third_party_id: optional(text),
  tiers_name: optional(text),
  document_id: optional(text),
});

const counted = z.object({
  compte: text.describe("31, 32, 33, 34, 35 or 37"),
  montant: positiveAmount.describe("worth of all that was there, without VAT"),
});

const twoLines = "Au moins deux lignes attendues";

/**
 * Both lignes and stock are optional because which of them is needed depends on type_od, and write
 * checks that. A list with a single line is refused here with the same message that write gives
 * when the list is missing.
 */
const entry = z.object({
  type_od: choice(entryKinds),
  date_piece: day,
  libelle: text,
  justification: text,
  needs_reversal: optional(boolean),
  lignes: optional(z.array(line).min(2, twoLines)),
  stock: optional(z.array(counted).min(1, "Au moins une ligne attendue")),
});

type Given = z.output<typeof entry>;
type GivenLine = z.output<typeof line>;

export const odManualAction = {
  name: "od_manual_action",
  description:
    "Writes entries that no file stands behind: accruals, tax, allocations. The tax of an exercise is computed for it. Accounts are those of ref_account. A line on 411 or 401 names its third party and, as document_id, the invoice, or the opening balances, whose debt it ends without a payment: given up, or a discount. Each gets a voucher and waits for approval; with needs_reversal, as accruals have it unless told otherwise, the next exercise begins by taking it back. What was counted in stock on the last day (variation_stock), or was there on the first one of books or of the real regime (stock_depart), is told in stock instead of lignes: the entry is the difference to what the accounts hold. A bill of the exercise that hasn't come is charge_a_payer (408), a sale not billed yet produit_a_recevoir (418): one entry for each, with its third party in tiers_name, and only where its piece isn't in the books. Once that piece comes it asks bill_expected; the answer takes the entry back, so never reverse it yourself.",
  domain: "comptabilite",
  actions: {
    CREATE: changes({
      label: "Opération diverse enregistrée",
      params: entry.extend({ id: optional(text) }),
      // The id is split off so that it doesn't travel inside the entry's own data. When it is
      // given, the call writes to that document instead of a new one, and unlike UPDATE its lines
      // don't pass through asBefore.
      run: ({ id, ...given }, call) => write(call, given, id),
    }),
    UPDATE: changes({
      label: "Opération diverse modifiée",
      params: entry.extend({ id: text }),
      // Missing lignes stay undefined instead of going through asBefore, so that write can still
      // take the stock route or refuse the call.
      run: async ({ id, lignes, ...given }, call) =>
        write(call, { ...given, lignes: lignes && (await asBefore(call, id, lignes)) }, id),
    }),
    BOOK_CORPORATE_TAX: changes({
      label: "Impôt sur les sociétés calculé",
      params: z.object({
        period_id: text,
        former_losses: optional(positiveAmount).describe(
          "Losses of the years before the books that are still to be deducted, where nobody has told them yet",
        ),
        exempt_dividends: optional(positiveAmount).describe(
          "The exempt part of dividends of subsidiaries (761), as the plan proposes it: only the owner knows whether he keeps their shares for two years",
        ),
      }),
      run: ({ period_id, ...told }, call) => bookCorporateTax(call, period_id, told),
    }),
    SUGGEST: reads({
      label: "Comptes proposés",
      params: z.object({
        type_od: choice(entryKinds),
        document_id: optional(text).describe("An invoice that the entry gives up"),
        montant: optional(positiveAmount).describe("The part of it that is given up, with VAT"),
      }),
      run: ({ type_od, ...ended }, { tx }) => suggest(tx, type_od, ended),
    }),
  },
} as const satisfies ActionTool;

/**
 * The kind of entry decides, not the fields that came. For a kind in stockEntries lignes are
 * dropped even if given beside stock; for the others stock is dropped. Whatever the chosen route
 * needs must be there, or a Refusal says which field is missing.
 */
async function write(call: ChangeCall, { lignes, stock, ...given }: Given, known?: string) {
  if (stockEntries.includes(given.type_od)) {
    if (stock) return saveCount(call, { ...given, stock }, known);
    throw new Refusal(
      "Indiquez le stock compté, et non sa variation\u00a0: l’écriture prend la différence avec les comptes.",
      { validation_errors: [{ loc: ["stock"], msg: "Valeur obligatoire" }] },
    );
  }
  if (lignes) return save(call, { ...given, lignes }, known);
  throw new Refusal(twoLines, { validation_errors: [{ loc: ["lignes"], msg: twoLines }] });
}

async function saveCount(
  call: ChangeCall,
  given: Omit<Given, "lignes" | "stock"> & { readonly stock: NonNullable<Given["stock"]> },
  known: string | undefined,
) {
  const { lignes, told } = await countStock(call.tx, given, known);
  await noteCount(call.tx, given);
  if (lignes.length > 0) {
    // The false comes after the spread and so overrides what the caller said about reversal. Being
    // a value and not undefined, it also keeps save from asking isTakenBack.
    const { id, to_check = [] } = await save(
      call,
      { ...given, needs_reversal: false, lignes },
      known,
    );
    return { id, to_check: [...told, ...to_check] };
  }
  // No lines means that the count leaves nothing to book. A new entry is then not created at all,
  // and the answer has no id; a known one is cancelled, but only after refuseLocked has let it
  // through.
  call.detail(given.libelle);
  if (known) {
    await refuseLocked(call.tx, known);
    await call.tx.update("document", known, { stage: "cancelled" });
  }
  return { to_check: told };
}

async function save(
  call: ChangeCall,
  given: Omit<Given, "lignes"> & { readonly lignes: readonly GivenLine[] },
  known: string | undefined,
) {
  const { lignes: asked, needs_reversal, ...rest } = given;
  // Only accounts written by a model are mapped to the chart; those from other callers stay as
  // typed. The original list is kept as asked, since coarserRemark compares the two further down.
  const lignes = call.caller.actor === "LLM" ? await inChart(call.tx, asked) : asked;
  // An explicit id wins. Otherwise the second word of document_id is taken, so "a b" gives "b",
  // and a document_id without a space gives nothing.
  const partyOf = ({ third_party_id, document_id }: GivenLine) =>
    third_party_id ?? document_id?.split(" ")[1];
  const parties = await call.tx.all<{ id: string; name: string }>(
    "SELECT id, name FROM third_party WHERE id = ANY ($1)",
    [lignes.flatMap((one) => partyOf(one) ?? [])],
  );
  const opens = rest.type_od === openingKind;
  // A name given on the line is preferred to the stored one. If neither exists it stays undefined,
  // and the written lines below try further sources.
  const named = lignes.map((one) => ({
    ...one,
    tiers_name: one.tiers_name ?? parties.find(({ id }) => id === partyOf(one))?.name,
  }));
  const ended = await findWrittenOff(call.tx, named, known);
  // The name is the first found of the line's own or stored name, the party of the written-off
  // document, and, in opening balances, the label. There a 401 line labelled "Net Services" gets
  // that party, an unlabelled one gets allOf("401"), and a 512 line gets null. The third_party_id
  // isn't carried over, having served to find the name.
  const written = {
    ...rest,
    lignes: named.map(({ compte, libelle, debit, credit, tiers_name, document_id }) => ({
      compte,
      libelle: libelle ?? rest.libelle,
      debit: debit ?? null,
      credit: credit ?? null,
      ...(document_id && { document_id }),
      tiers_name:
        tiers_name ??
        ended.find(({ id }) => id === document_id)?.party ??
        // In opening balances the label of a line on 40 or 41 names the third party.
        (opens && /^4[01]/.test(compte) ? (libelle ?? allOf(compte)) : null),
    })),
  };
  if (opens) {
    const owed = written.lignes.map(({ compte, tiers_name }) => ({
      account: compte,
      party: tiers_name ?? "",
    }));
    await addParties(call.tx, owed);
  }
  // An explicit true or false stands; isTakenBack is asked only when nothing was said.
  const id = await saveWithReversal(
    call,
    written,
    known,
    needs_reversal ?? (await isTakenBack(call.tx, rest.type_od, known)),
  );
  // This needs the id that saving has just returned, so it can't come earlier. A rewritten entry
  // skips it.
  if (!known) await refuseTwice(call.tx, written, id);
  call.detail(given.libelle);
  // Remarks that have nothing to say are dropped by the flatMap. The one about nameless lines
  // looks at the written lines, after all fallbacks for the name, so it doesn't complain of a
  // party found on the way.
  const to_check = [
    waitingVatRemark(lignes, ended),
    lostVatRemark(lignes, ended),
    await forgottenVatRemark(call.tx, named, ended),
    coarserRemark(asked, lignes),
    namelessRemark(written.lignes),
    ...(opens ? await openingRemarks(call.tx, written) : []),
  ].flatMap((remark) => remark || []);
  // A bill that was there before its entry is asked about there, and whoever writes the entry hears of it.
  call.tellAtEnd(async () => {
    // The JSON array is unfolded into one row per blocking reason to find the one that asks about
    // an expected bill. The list returned holds the earlier remarks as well as the question.
    const asked = await call.tx.first<{ question: string }>(
      `SELECT question->>'description' AS question
       FROM document CROSS JOIN jsonb_array_elements(blocking_reasons) AS question
       WHERE id = $1 AND question->>'code' = 'bill_expected'`,
      [id],
    );
    return asked ? { to_check: [...to_check, asked.question] } : {};
  });
  return { id, ...(to_check.length > 0 && { to_check }) };
}

/** Unless somebody says otherwise: accruals are, and what is written anew goes on as it was. */
async function isTakenBack(tx: Reader, kind: string, known: string | undefined): Promise<boolean> {
  // Without a known id the comparison is with NULL and matches no row. A change of kind doesn't
  // match either, so the former choice is forgotten and isAccrual decides. For example, an accrual
  // stored with false stays false when rewritten as the same kind.
  const before = await tx.first<{ told: boolean | null }>(
    `SELECT (metadata->>'needs_reversal')::boolean AS told FROM document
     WHERE id = $1 AND metadata->>'type_od' = $2`,
    [known ?? null, kind],
  );
  return before?.told ?? isAccrual(kind);
}

/** A model knows the accounts of the law, some of which are finer than those here; people mistype. */
async function inChart<Line extends { readonly compte: string }>(
  tx: Reader,
  lines: readonly Line[],
): Promise<readonly Line[]> {
  const chart = await loadChart(tx);
  // Each line is copied, not changed in place, so the caller can still compare the accounts it
  // asked for with those it got.
  return lines.map((line) => ({ ...line, compte: chart.coarser(line.compte) }));
}

/*
 * Records that a declaration was filed, moves its obligation on and, for VAT returns, writes the
 * entry that settles the accounts. The declaration is read once and refused before the first
 * write; later steps go by the state it had then, not by the one that the filing stores. A return
 * that the books have outrun keeps its figures: entries approved since its preparation are taken
 * out of the settlement and handed to deferDeductions. All of it runs in the caller's transaction.
 */
import { json, type Reader, type Transaction } from "../core/database";
import { notFound, Refusal } from "../core/refusal";
import { isReversed } from "../core/reversed";
import type { ChangeCall } from "../core/tool";
import { approveEntries, findEntries } from "../entries/approve";
import { removeGeneratedPiece, saveGeneratedPiece } from "../entries/generated-piece";
import { deferDeductions } from "../entries/late-deduction";
import { onOpenDay } from "../entries/ledger";
import { type Line, mergeLines } from "../entries/rules/entry";
import { readLine, removePending, type StoredEntry, savePending } from "../entries/store";
import { type Day, formatDay } from "../records/days";
import { type DeclarationState, isInstalment } from "../records/declarations";
import { negate, noCents, toCents } from "../records/money";
import { vehicleTaxLines } from "./amounts-to-tell";
import { instalmentsPaid, isCountedVat, placeToFile, vatAccounts } from "./filing";
import { remarksNow } from "./remarks-now";
import type { Payload } from "./return";
import { type DeclaredVat, settleVat } from "./settlement";
import { shareCells } from "./vat-share";

interface SubmittedDeclaration {
  readonly id: string;
  readonly period_id: string;
  readonly form_code: string;
  readonly state: DeclarationState;
  readonly replaces_id: string | null;
  readonly payable: number | null;
  /**
   * Cells by form code, then by cell name, such as 28_TAXE under CA3.
   */
  readonly payload_json: Payload;
  readonly submitted_at: string | null;
  readonly start_date: Day;
  readonly end_date: Day;
  readonly label: string;
  readonly ready_on: Day;
  /** When its figures were computed: each preparation prints its own paper. */
  readonly prepared_at: string | null;
  /**
   * Read before the filing is noted; null counts as nothing to pay.
   */
  readonly left_to_pay: number | null;
}

/**
 * Without a day the filing is dated now; the other two are stored as null when absent.
 */
interface Receipt {
  readonly submitted_at?: string | undefined;
  readonly payment_amount?: number | undefined;
  readonly acknowledgement_ref?: string | undefined;
}

/** Notes a filing that the user made: nothing leaves this machine. */
export async function submit(call: ChangeCall, id: string, receipt: Receipt) {
  const { tx, detail } = call;
  const declaration = await tx.first<SubmittedDeclaration>(
    `SELECT declaration.*, start_date, end_date, period.metadata->>'label' AS label,
       ready_on(form_code, period.id), left_to_pay(declaration),
       paper.created_at AS prepared_at
     FROM fiscal_declaration declaration JOIN period ON period.id = period_id
     LEFT JOIN source_file paper ON paper.id = source_file_id
     WHERE declaration.id = $1`,
    [id],
  );
  if (!declaration) throw notFound("Cette déclaration n’existe pas.");
  refuseUnready(declaration, receipt);
  const isOutdated = declaration.state === "NEEDS_REVISION";
  // Who sent it before the books changed has read other remarks.
  if (!isOutdated) await keepRemarks(tx, id);
  await noteFiling(tx, declaration, receipt);
  detail(declaration.label);
  const isOfVat = declaration.form_code === "CA3" || declaration.form_code === "CA12";
  // Only an outdated VAT return has such entries to set apart. For one in state PREPARED the list
  // stays empty, and the whole balance of the accounts is settled.
  const since = isOfVat && isOutdated ? await approvedSince(tx, declaration) : [];
  const settled = isOfVat ? await settle(tx, declaration, since) : true;
  const deferred = await deferDeductions(tx, since);
  const isUser = call.caller.actor === "USER";
  // A user's own call approves the deferred entries at once. For another caller they stay pending,
  // and their ids go back in awaiting_approval.
  if (isUser) await approveEntries(tx, await findEntries(tx, "header.id = ANY ($1)", [deferred]));
  return {
    message: notedAs(declaration, deferred.length > 0),
    // Until then the return that was sent looks wrong.
    ...(!isUser && deferred.length > 0 && { awaiting_approval: deferred }),
    to_check: settled
      ? []
      : [
          "L’écriture de liquidation de TVA reste à passer à la main\u00a0: la TVA de la déclaration n’est pas celle des comptes.",
        ],
  };
}

/** The next returns don't name again what this one did. */
async function keepRemarks(tx: Transaction, id: string): Promise<void> {
  const { to_check, named } = await remarksNow(tx, id);
  await tx.update("fiscal_declaration", id, { to_check, named: json(named) });
}

/**
 * Lets through a PREPARED return, or an outdated one that has no filing day on record and whose
 * receipt brings one. Throws otherwise, so it has to run before anything is written.
 */
function refuseUnready(
  { state, submitted_at, ready_on }: SubmittedDeclaration,
  receipt: Receipt,
): void {
  const isOutdated = state === "NEEDS_REVISION";
  // Whoever knows the day on which it was sent did send it, with the figures that it had.
  if (isOutdated && (submitted_at || !receipt.submitted_at)) {
    throw new Refusal(
      "Les comptes ont changé depuis\u00a0: préparez à nouveau cette déclaration.",
      submitted_at
        ? {}
        : {
            suggested_alternative:
              "Si l’utilisateur l’a déjà envoyée telle quelle, indiquez le jour de son dépôt (submitted_at)\u00a0: elle sera notée avec les chiffres envoyés.",
          },
    );
  }
  if (!isOutdated && state !== "PREPARED") {
    throw new Refusal("Cette déclaration est déjà déposée");
  }
  // A filing can't be taken back, nor its day mended.
  if (receipt.submitted_at && receipt.submitted_at.slice(0, 10) < ready_on) {
    throw new Refusal(
      `Cette déclaration n’a pas pu être déposée avant le ${formatDay(ready_on)}\u00a0: vérifiez la date.`,
    );
  }
}

async function noteFiling(
  tx: Transaction,
  { id, replaces_id, period_id, form_code }: SubmittedDeclaration,
  receipt: Receipt,
): Promise<void> {
  // A return that replaces another becomes RECTIFIED, and the one it replaces is archived just
  // below, so that the two don't both stand as filed.
  await tx.run(
    `UPDATE fiscal_declaration SET state = $2, submitted_at = coalesce($3::timestamptz, now()),
       payment_amount = $4, acknowledgement_ref = $5 WHERE id = $1`,
    [
      id,
      replaces_id ? "RECTIFIED" : "SUBMITTED",
      receipt.submitted_at ?? null,
      receipt.payment_amount ?? null,
      receipt.acknowledgement_ref ?? null,
    ],
  );
  if (replaces_id) await tx.update("fiscal_declaration", replaces_id, { state: "ARCHIVED" });
  // For forms other than 3514 next is null: the comparison fails, the due date stays and the
  // obligation is FILED. For 3514 a later due date keeps it open, as LATE if that day has passed
  // already, else as PENDING. Once no later date comes, it is FILED too.
  await tx.run(
    `UPDATE fiscal_obligation SET due_date = coalesce(next, due_date),
       status = CASE WHEN next > due_date THEN
         CASE WHEN next < current_date THEN 'LATE' ELSE 'PENDING' END ELSE 'FILED' END
     -- One form holds both instalments of VAT: the second is still to come.
     FROM (SELECT CASE WHEN $2 = '3514' THEN compute_due_date($2, $1) END AS next) AS following
     WHERE period_id = $1 AND form_code = $2`,
    [period_id, form_code],
  );
  // What was told of one instalment is not true of the next.
  await tx.run(
    `DELETE FROM fiscal_input input USING fiscal_obligation obligation
     WHERE input.period_id = $1 AND input.form_code = $2 AND $2 = '3514' AND cell_ref = 'a_payer'
       AND obligation.period_id = $1 AND obligation.form_code = $2 AND status <> 'FILED'`,
    [period_id, form_code],
  );
}

/**
 * Picks the message by the state before filing: noteFiling has already changed the row, but not
 * the object that is passed here.
 */
function notedAs(
  { form_code, payable, state, left_to_pay }: SubmittedDeclaration,
  hasDeferred: boolean,
): string {
  if (isInstalment(form_code) && payable === 0) return "Rien n’est à payer ni à envoyer.";
  if (state === "NEEDS_REVISION") {
    const later = " La TVA des achats validés depuis se déduira dans la déclaration suivante.";
    return `Le dépôt est noté, avec les chiffres envoyés.${hasDeferred ? later : ""}`;
  }
  const steps = (left_to_pay ?? 0) > 0 ? "déposez et payez" : "déposez";
  return `Le dépôt est noté. Tolvo n’envoie rien à l’administration\u00a0: si ce n’est pas fait, ${steps} sur ${placeToFile(form_code)}.`;
}

/** What the books learnt of a period after its return was prepared. */
function approvedSince(
  tx: Transaction,
  { start_date, end_date, prepared_at }: SubmittedDeclaration,
): Promise<StoredEntry[]> {
  // Entries that settle a period, those of journal AN and those that touch 44551 or 44567 are left
  // out: vatDeclared would otherwise subtract them like late purchases or sales. With no
  // prepared_at the comparison with null holds for no row, so nothing is found.
  return findEntries(
    tx,
    `approved_at > $3 AND entry_date BETWEEN $1 AND $2 AND journal_code <> 'AN'
     AND NOT EXISTS (SELECT 1 FROM document
       WHERE document.id = source_doc_id AND metadata ? 'settles')
     AND NOT EXISTS (SELECT 1 FROM journal_entry_line
       WHERE header_id = header.id AND account_code ~ '^445(51|67)')`,
    [start_date, end_date, prepared_at],
  );
}

/** What was approved since the return was prepared isn't declared with it. */
async function vatDeclared(
  tx: Reader,
  { period_id, form_code, payload_json }: SubmittedDeclaration,
  since: readonly StoredEntry[],
): Promise<DeclaredVat> {
  // The payload holds euros, and a cell that is missing counts as zero.
  const at = (line: string) => toCents(payload_json[form_code]?.[`${line}_TAXE`]?.amount ?? 0);
  // The order must match the names on the left. Only CA3 and CA12 get here, and CA3 takes off no
  // instalments.
  const [broughtForward, toPay, carriedOn, askedBack, instalments] =
    form_code === "CA3"
      ? [at("22"), at("28"), at("27"), at("26"), noCents]
      : [at("24"), at("54"), at("51"), at("50"), at("30")];
  const inCents = (held: readonly { account: string; amount: number }[]) =>
    held.map(({ account, amount }) => ({ account, amount: toCents(amount) }));
  // The sign is turned so that these lines cancel their share of the balance. With 900 on 44566,
  // of which 100 was approved since, settleVat gets 900 and -100, makes lines of -900 and 100, and
  // so takes 800 off the account.
  const later = since
    .flatMap(({ lines }) => lines.map(readLine))
    .filter(({ account }) => isCountedVat(account))
    .map(({ account, amount }) => ({ account, amount: negate(amount) }));
  // Instalments paid are looked up only when the return takes some off. A share that isn't in the
  // payload counts as 100, thus as full deduction.
  return {
    accounts: [...inCents(await vatAccounts(tx, period_id)), ...later],
    broughtForward,
    toPay,
    carriedOn,
    askedBack,
    instalments,
    paid: instalments > 0 ? inCents(await instalmentsPaid(tx, period_id)) : [],
    isShared: (payload_json[form_code]?.[shareCells[form_code] ?? ""]?.amount ?? 100) < 100,
    vehicleTax: at(vehicleTaxLines[form_code] ?? ""),
  };
}

/** What former returns of the period have settled, the other way round. */
async function settledBefore(tx: Reader, periodId: string): Promise<Line[]> {
  // Counts approved entries that weren't reversed. One that is still pending has settled nothing
  // yet: settle replaces it instead.
  const settled = await tx.all<{ account: string; amount: number }>(
    `SELECT account_code AS account, sum(debit - credit) AS amount
     FROM journal_entry_line JOIN journal_entry_header header ON header.id = header_id
     JOIN document ON document.id = source_doc_id
     WHERE metadata->>'settles' = $1 AND decision = 'APPROVED' AND NOT ${isReversed("header.id")}
     GROUP BY account_code`,
    [periodId],
  );
  return settled.map(({ account, amount }) => ({ account, amount: negate(toCents(amount)) }));
}

/** The entry that empties the VAT accounts; a corrected return adds the difference only. */
async function settle(
  tx: Transaction,
  declaration: SubmittedDeclaration,
  since: readonly StoredEntry[],
): Promise<boolean> {
  const { period_id, end_date, label } = declaration;
  // Dated on the last day of the period, until onOpenDay has its say below.
  const entry = settleVat(await vatDeclared(tx, declaration, since), {
    date: end_date,
    label: `Liquidation de ${label}`,
  });
  // The filing remains noted: submit only tells the user to write this entry by hand.
  if (!entry) return false;
  // If an earlier return debited 44571 by 100 and this one calls for 120, the lines of 120 and
  // -100 leave 20 to book.
  const lines = mergeLines([...entry.lines, ...(await settledBefore(tx, period_id))]);
  // One that still waits is written anew, or goes.
  const [pending] = await findEntries(
    tx,
    `decision = 'PENDING' AND source_doc_id IN (
       SELECT id FROM document WHERE metadata->>'settles' = $1)`,
    [period_id],
  );
  const known = pending?.source_doc_id;
  // A single line can't balance, so there is nothing to book. A pending entry from an earlier
  // attempt would now be wrong: it goes, and its piece after it. This counts as settled, so no
  // remark is made.
  if (lines.length < 2) {
    if (pending) await removePending(tx, [pending]);
    if (known) await removeGeneratedPiece(tx, known);
    return true;
  }
  // Comes before the piece is saved, since the piece and the pending entry must both be made from
  // the same dated entry.
  const dated = await onOpenDay(tx, { ...entry, lines });
  // The settles key ties the piece to its period. settledBefore, the search for a pending entry
  // and approvedSince all rely on it: without it a corrected return would book the full amounts
  // again.
  const piece = await saveGeneratedPiece(
    tx,
    {
      entry: dated,
      kind: "tva_liquidation",
      justification: `Déclaration de ${label}`,
      metadata: { settles: period_id },
    },
    known,
  );
  // Handing over the pending entry, like the known piece above, is what keeps a second filing from
  // leaving two settlements waiting.
  await savePending(tx, dated, { source_doc_id: piece, source_txn_id: null }, pending);
  return true;
}
